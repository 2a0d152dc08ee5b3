import { useId, useState } from 'react';
import { MIN_PASSWORD } from '../../shared/cloud/password.ts';
import { ipcInvoke } from '../app/request.ts';
import { ErrorBanner } from '../kit/ErrorBanner.tsx';
import { FormButtons } from '../kit/FormButtons.tsx';
import { Modal } from '../kit/Modal.tsx';
import { useToast } from '../kit/toast.ts';
import { LibrarySecretField } from './LibrarySecretField.tsx';
import { isGiven, NO_SECRET, secretsOf } from './librarySecret.ts';
import { SyncPasswordFields } from './SyncPasswordFields.tsx';
import { useSubmit } from './useSubmit.ts';

/** Another password for the same cloud library. */
export function ChangeSyncPasswordDialog({ onClose }: { onClose: () => void }) {
  const form = useId();
  const toast = useToast();
  const [proof, setProof] = useState(NO_SECRET);
  const [next, setNext] = useState('');
  const [again, setAgain] = useState('');
  const { isBusy, error, clearError, submit } = useSubmit(async () => {
    const { isCertain } = await ipcInvoke('cloud:changePassword', { ...secretsOf(proof), next });
    if (!isCertain) {
      const message =
        'Google Drive did not say whether it has the new sync password. Keep the old one, too: one of the two opens your cloud library.';
      toast(message, { kind: 'error', timeout: 0 });
      return;
    }
    // Said also to those who have closed the dialog meanwhile: the old password opens nothing any more.
    toast('Sync password changed. Use the new password on your other computers when they ask for it.', {
      kind: 'success',
    });
  }, onClose);

  return (
    <Modal
      title="Change sync password"
      width={480}
      onClose={onClose}
      footer={
        <FormButtons
          form={form}
          busy={isBusy}
          isComplete={isGiven(proof) && next.length >= MIN_PASSWORD && next === again}
          onCancel={onClose}
        >
          Change password
        </FormButtons>
      }
    >
      <form id={form} className="flow" onSubmit={submit}>
        <LibrarySecretField
          secret={proof}
          onChange={(secret) => {
            setProof(secret.usesKey === proof.usesKey ? secret : { ...NO_SECRET, usesKey: secret.usesKey });
            clearError();
          }}
          passwordLabel="Current password"
          toKey="Forgot it? Use your recovery key"
          toPassword="Use the current password instead"
        />
        <SyncPasswordFields
          label="New password"
          autoFocus={false}
          value={next}
          onChange={setNext}
          confirm={again}
          onConfirm={setAgain}
        />
        <p className="caption">Your books do not need to be uploaded again, and your recovery key stays the same.</p>
        <ErrorBanner>{error}</ErrorBanner>
      </form>
    </Modal>
  );
}
