import type { ReactNode } from 'react';
import { Icon } from '../kit/Icon.tsx';
import type { IconName } from '../kit/icons.ts';
import { Spinner } from '../kit/Spinner.tsx';

interface SubmitButtonsProps {
  form: string;
  isBusy: boolean;
  /** The form holds all that it needs. */
  isComplete: boolean;
  onCancel: () => void;
  cancelLabel?: string;
  icon?: IconName;
  children: ReactNode;
}

/** The foot of a dialog whose form can only be sent when it is complete. */
export const SubmitButtons = ({
  form,
  isBusy,
  isComplete,
  onCancel,
  cancelLabel = 'Cancel',
  icon,
  children,
}: SubmitButtonsProps) => (
  <>
    <button type="button" className="btn" onClick={onCancel}>
      {cancelLabel}
    </button>
    <button type="submit" form={form} className="btn main" disabled={isBusy || !isComplete}>
      {isBusy ? <Spinner /> : icon && <Icon name={icon} />}
      {children}
    </button>
  </>
);
