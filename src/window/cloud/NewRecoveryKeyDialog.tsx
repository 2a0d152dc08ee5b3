import { type FormEvent, useEffect, useId, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { ipcInvoke } from '../app/request.ts';
import { ErrorBanner } from '../kit/ErrorBanner.tsx';
import { TextField } from '../kit/Field.tsx';
import { FormButtons } from '../kit/FormButtons.tsx';
import { Modal } from '../kit/Modal.tsx';
import { whenAtRest } from '../kit/unasked.ts';
import { NewRecoveryKey } from './newRecoveryKey.ts';
import { openCloudDialog } from './openCloudDialog.ts';
import { RecoveryKey } from './RecoveryKey.tsx';

const newKey = new NewRecoveryKey({
  invoke: ipcInvoke,
  showLater: () => void whenAtRest(() => openCloudDialog('recovery')),
});

/** Another recovery key for the same cloud library, shown once. */
export function NewRecoveryKeyDialog({ onClose }: { onClose: () => void }) {
  const form = useId();
  const [password, setPassword] = useState('');
  const { isBusy, error, recoveryKey, isCertain, isUnasked } = useSyncExternalStore(newKey.subscribe, newKey.getView);
  useEffect(() => newKey.open(), []);
  const close = () => {
    if (newKey.getView().recoveryKey !== recoveryKey) return; // it came while the writer was asked about closing
    newKey.forget();
    onClose();
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (password && !recoveryKey) void newKey.make(password);
  };

  const body = useRef<HTMLFormElement>(null);

  // The field that led here is gone, and the focus with it.
  useLayoutEffect(() => {
    if (recoveryKey) body.current!.closest<HTMLElement>('.modal')!.focus();
  }, [recoveryKey]);

  return (
    <Modal
      title="New recovery key"
      width={500}
      onClose={close}
      unasked={isUnasked}
      {...(recoveryKey !== '' && { dirty: true })}
      footer={
        recoveryKey ? (
          <button type="button" className="btn main" onClick={close}>
            Done
          </button>
        ) : (
          <FormButtons form={form} busy={isBusy} isComplete={password !== ''} onCancel={close}>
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
            {!isCertain && (
              <ErrorBanner>
                Google Drive did not say whether it has the new key. Keep the old one, too: one of the two opens your
                cloud library.
              </ErrorBanner>
            )}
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
