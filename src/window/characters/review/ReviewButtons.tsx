import type { ReactNode } from 'react';
import { Spinner } from '../../kit/Spinner.tsx';

interface ReviewButtonsProps {
  isBusy: boolean;
  /** Whether anything is chosen. */
  isReady?: boolean;
  onCancel: () => void;
  onAccept: () => void;
  /** What the button says that carries out what was chosen. */
  children: ReactNode;
}

/** The foot of a window with a review. */
export const ReviewButtons = ({ isBusy, isReady = true, onCancel, onAccept, children }: ReviewButtonsProps) => (
  <>
    <button type="button" className="btn" disabled={isBusy} onClick={onCancel}>
      Cancel
    </button>
    <button type="button" className="btn main" disabled={isBusy || !isReady} onClick={onAccept}>
      {isBusy && <Spinner />}
      {children}
    </button>
  </>
);
