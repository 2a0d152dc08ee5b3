import './cloud.css';
import { useShowError } from '../app/useShowError.ts';
import { Icon } from '../kit/Icon.tsx';
import { useToast } from '../kit/toast.ts';

interface RecoveryKeyProps {
  recoveryKey: string;
  /** Saves it as a file. */
  onSave?: () => void;
}

/** The one time that a recovery key is shown. */
export function RecoveryKey({ recoveryKey, onSave }: RecoveryKeyProps) {
  const toast = useToast();
  const showError = useShowError();
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(recoveryKey);
      toast('Recovery key copied.', { kind: 'success' });
    } catch (error) {
      showError(error);
    }
  };
  return (
    <>
      <output className="recovery-key" aria-label="Recovery key">
        {recoveryKey}
      </output>
      <div className="row">
        <button type="button" className="btn" onClick={copy}>
          <Icon name="copy" />
          Copy
        </button>
        {onSave && (
          <button type="button" className="btn" onClick={onSave}>
            <Icon name="download" />
            Save as a file…
          </button>
        )}
      </div>
    </>
  );
}
