import type { ReactNode } from 'react';
import { TextField } from '../kit/Field.tsx';
import type { LibrarySecret } from './librarySecret.ts';

interface LibrarySecretFieldProps {
  secret: LibrarySecret;
  onChange: (secret: LibrarySecret) => void;
  passwordLabel?: string;
  passwordHint?: ReactNode;
  /** What the links say that lead from one to the other. */
  toKey?: string;
  toPassword?: string;
}

export function LibrarySecretField({
  secret,
  onChange,
  passwordLabel = 'Sync password',
  passwordHint,
  toKey = 'Forgot the password? Use your recovery key',
  toPassword = 'Use the sync password instead',
}: LibrarySecretFieldProps) {
  const { usesKey, password, recoveryKey } = secret;
  return (
    <>
      {usesKey ? (
        <TextField
          key="key"
          label="Recovery key"
          ref={focusOnSwitch}
          data-autofocus
          autoComplete="off"
          spellCheck={false}
          placeholder="XXXX-XXXX-XXXX-XXXX-XXXX-XXXX-XXXX-XXXX"
          value={recoveryKey}
          onChange={({ target }) => onChange({ ...secret, recoveryKey: target.value })}
        />
      ) : (
        <div key="password">
          <TextField
            label={passwordLabel}
            ref={focusOnSwitch}
            data-autofocus
            type="password"
            autoComplete="current-password"
            value={password}
            onChange={({ target }) => onChange({ ...secret, password: target.value })}
          />
          {passwordHint && <p className="caption">{passwordHint}</p>}
        </div>
      )}
      <button type="button" className="link" onClick={() => onChange({ ...secret, usesKey: !usesKey })}>
        {usesKey ? toPassword : toKey}
      </button>
    </>
  );
}

/** The field that takes the other's place takes the focus, too. In a dialog that is just opening, the dialog sees to it. */
const focusOnSwitch = (field: HTMLInputElement | null) => {
  if (field?.closest('.modal')?.contains(document.activeElement)) field.focus();
};
