import type { ReactNode } from 'react';
import { Icon } from './Icon.tsx';
import type { IconName } from './icons.ts';
import { Spinner } from './Spinner.tsx';

interface FormButtonsProps {
  /** The id of the form that the window holds. */
  form: string;
  busy?: boolean;
  /** The form holds all that it needs. */
  isComplete?: boolean;
  onCancel: () => void;
  cancelLabel?: string;
  icon?: IconName;
  /** What the button says that sends the form. */
  children: ReactNode;
}

/** The foot of a window that is one form. */
export const FormButtons = ({
  form,
  busy = false,
  isComplete = true,
  onCancel,
  cancelLabel = 'Cancel',
  icon,
  children,
}: FormButtonsProps) => (
  <>
    <button type="button" className="btn" onClick={onCancel}>
      {cancelLabel}
    </button>
    <button type="submit" form={form} className="btn main" disabled={busy || !isComplete}>
      {busy ? <Spinner /> : icon && <Icon name={icon} />}
      {children}
    </button>
  </>
);
