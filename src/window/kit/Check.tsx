import type { ReactNode } from 'react';

interface CheckProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  title?: string | undefined;
  className?: string;
  children: ReactNode;
}

/** A box to tick, with the words beside it. */
export function Check({ checked, onChange, disabled, title, className = '', children }: CheckProps) {
  return (
    <label className={`check ${className}`} title={title}>
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={({ target }) => onChange(target.checked)}
      />
      <span>{children}</span>
    </label>
  );
}
