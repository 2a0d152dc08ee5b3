import { useId, useLayoutEffect, useRef, useState } from 'react';
import { ipcInvoke } from '../app/request.ts';
import { ErrorBanner } from '../kit/ErrorBanner.tsx';
import { TextField } from '../kit/Field.tsx';
import { FormButtons } from '../kit/FormButtons.tsx';
import { Modal } from '../kit/Modal.tsx';
import { RecoveryKey } from './RecoveryKey.tsx';
import { useSubmit } from './useSubmit.ts';

/** Another recovery key for the same cloud library, shown once. */
export function NewRecoveryKeyDialog({ onClose }: { onClose: () => void }) {
  const form = useId();
  const [password, setPassword] = useState('');
  const [recoveryKey, setRecoveryKey] = useState('');
  const { isBusy, error, submit } = useSubmit(
    () => ipcInvoke('cloud:newRecoveryKey', { password }),
    ({ recoveryKey }) => setRecoveryKey(recoveryKey),
  );

  const body = useRef<HTMLFormElement>(null);

  // The field that led here is gone, and the focus with it.
  useLayoutEffect(() => {
    if (recoveryKey) body.current!.closest<HTMLElement>('.modal')!.focus();
  }, [recoveryKey]);

  return (
    <Modal
      title="New recovery key"
      width={500}
      onClose={onClose}
      {...(recoveryKey !== '' && { dirty: false })}
      footer={
        recoveryKey ? (
          <button type="button" className="btn main" onClick={onClose}>
            Done
          </button>
        ) : (
          <FormButtons form={form} busy={isBusy} isComplete={password !== ''} onCancel={onClose}>
            Create a new key
          </FormButtons>
        )
      }
    >
      <form id={form} ref={body} className="flow" onSubmit={submit}>
        {recoveryKey ? (
          <>
            <p>
              <b>Your new recovery key.</b> Save it somewhere safe, away from this computer.
            </p>
            <RecoveryKey recoveryKey={recoveryKey} />
          </>
        ) : (
          <>
            <p>
              A new recovery key replaces the old one, which stops working. Enter your sync password (the one you chose
              when you set up cloud sync) to continue.
            </p>
            <TextField
              label="Sync password"
              data-autofocus
              type="password"
              autoComplete="current-password"
              value={password}
              onChange={({ target }) => setPassword(target.value)}
            />
          </>
        )}
        <ErrorBanner>{error}</ErrorBanner>
      </form>
    </Modal>
  );
}
