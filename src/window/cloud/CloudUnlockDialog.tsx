import { useId, useState } from 'react';
import { ipcInvoke } from '../app/request.ts';
import { ErrorBanner } from '../kit/ErrorBanner.tsx';
import { FormButtons } from '../kit/FormButtons.tsx';
import { Modal } from '../kit/Modal.tsx';
import { useToast } from '../kit/toast.ts';
import { refreshCloudStatus, useCloudStatus } from './cloudStatus.ts';
import { LibrarySecretField } from './LibrarySecretField.tsx';
import { isGiven, NO_SECRET, secretsOf } from './librarySecret.ts';
import { RememberPasswordChoice } from './RememberPasswordChoice.tsx';
import { useSubmit } from './useSubmit.ts';

/** Cloud sync is set up, and waits for its password. */
export function CloudUnlockDialog({ onClose }: { onClose: () => void }) {
  const form = useId();
  const toast = useToast();
  const { email, keyMode, canRemember } = useCloudStatus();
  const [secret, setSecret] = useState(NO_SECRET);
  const [remember, setRemember] = useState(keyMode === 'remember' && canRemember !== false);
  const { isBusy, error, clearError, submit } = useSubmit(
    () => ipcInvoke('cloud:unlock', { ...secretsOf(secret), remember }).then(refreshCloudStatus),
    () => {
      toast('Cloud sync unlocked.', { kind: 'success' });
      onClose();
    },
  );

  return (
    <Modal
      title="Unlock cloud sync"
      width={480}
      onClose={onClose}
      footer={
        <FormButtons
          form={form}
          busy={isBusy}
          isComplete={isGiven(secret)}
          onCancel={onClose}
          cancelLabel="Not now"
          icon="lock"
        >
          Unlock
        </FormButtons>
      }
    >
      <form id={form} className="flow" onSubmit={submit}>
        <p>
          Enter your sync password (the one you chose when you set up cloud sync) to sync your books with Google Drive
          {email && ` (${email})`}.
        </p>
        <LibrarySecretField
          secret={secret}
          onChange={(secret) => {
            setSecret(secret);
            clearError();
          }}
        />
        <RememberPasswordChoice remember={remember} onChange={setRemember} canRemember={canRemember} />
        <ErrorBanner>{error}</ErrorBanner>
      </form>
    </Modal>
  );
}
