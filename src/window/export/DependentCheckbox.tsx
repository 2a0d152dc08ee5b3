import type { ReactNode } from 'react';
import { Check } from '../kit/Check.tsx';

interface DependentCheckboxProps {
  /** The option that it belongs to is on. */
  on: boolean;
  /** The book has what it would show. */
  has: boolean;
  /** What the writer reads when the book has none. */
  none: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  children: ReactNode;
}

/** An option of an option. It keeps its value while it cannot be chosen, and shows none. */
export const DependentCheckbox = ({ on, has, none, checked, onChange, children }: DependentCheckboxProps) => (
  <Check
    className="indent"
    checked={checked && on && has}
    disabled={!on || !has}
    title={has ? undefined : none}
    onChange={onChange}
  >
    {children}
  </Check>
);
