import type { ReactNode } from 'react';
import { Spinner } from './Spinner.tsx';

interface FormButtonsProps {
  /** The id of the form that the window holds. */
  form: string;
  busy?: boolean;
  onCancel: () => void;
  /** What the button says that sends the form. */
  children: ReactNode;
}

/** The foot of a window that is one form. */
export const FormButtons = ({ form, busy = false, onCancel, children }: FormButtonsProps) => (
  <>
    <button type="button" className="btn" onClick={onCancel}>
      Cancel
    </button>
    <button type="submit" form={form} className="btn main" disabled={busy}>
      {busy && <Spinner />}
      {children}
    </button>
  </>
);
