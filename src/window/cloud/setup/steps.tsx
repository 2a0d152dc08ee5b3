import { APP_NAME, COMPANY } from '../../../shared/brand.ts';
import { MIN_PASSWORD } from '../../../shared/cloud/password.ts';
import { Check } from '../../kit/Check.tsx';
import { ErrorBanner } from '../../kit/ErrorBanner.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useCloudStatus } from '../cloudStatus.ts';
import { EncryptionNote } from '../EncryptionNote.tsx';
import { LibrarySecretField } from '../LibrarySecretField.tsx';
import { SyncProgressPicture } from '../picture/SyncProgressPicture.tsx';
import { RecoveryKey } from '../RecoveryKey.tsx';
import { RememberPasswordChoice } from '../RememberPasswordChoice.tsx';
import { saveRecoveryKeyFile } from '../recoveryKeyFile.ts';
import { SyncPasswordFields } from '../SyncPasswordFields.tsx';
import { SyncProgressBar } from '../SyncProgressBar.tsx';
import type { CloudSetup, SetupView } from './cloudSetup.ts';

interface StepProps {
  setup: CloudSetup;
  view: SetupView;
}

const Waiting = ({ children }: { children: string }) => (
  <p className="waiting" role="status">
    <Spinner />
    {children}
  </p>
);

const SignedIn = ({ email }: Pick<SetupView, 'email'>) => (
  <>Signed in as {email ? <b>{email}</b> : 'your Google account'}.</>
);

function Remember({ setup, view: { remember } }: StepProps) {
  const { canRemember } = useCloudStatus();
  return (
    <RememberPasswordChoice
      remember={remember}
      canRemember={canRemember}
      onChange={(remember) => setup.enter({ remember })}
    />
  );
}

export const IntroStep = ({ view: { isBusy } }: StepProps) => (
  <>
    <p>
      Back up your books to your own Google Drive and continue writing on your other computers, such as a desktop and a
      laptop.
    </p>
    <EncryptionNote />
    <p className="caption">
      You will sign in to Google in your web browser. {APP_NAME} asks only for its own private folder in your Drive.
    </p>
    {isBusy && <Waiting>Waiting for you to sign in in your browser…</Waiting>}
  </>
);

export function CreateStep({ setup, view }: StepProps) {
  const { secret, confirm, email } = view;
  return (
    <>
      <p>
        <SignedIn email={email} /> Now choose a sync password. It protects your books in the cloud, and you will enter
        this same password on your other computers.
      </p>
      <p>
        This Google Drive has no cloud library yet. If your books are in one already, cancel, and sign in with the
        account that you used there.
      </p>
      <SyncPasswordFields
        value={secret.password}
        onChange={(password) => setup.enter({ secret: { ...secret, password } })}
        confirm={confirm}
        onConfirm={(confirm) => setup.enter({ confirm })}
      />
      <p className="caption">
        Use at least {MIN_PASSWORD} characters; a longer phrase is stronger. {APP_NAME} cannot reset this password for
        you, so you will also get a recovery key.
      </p>
      <Remember setup={setup} view={view} />
    </>
  );
}

export const RecoveryStep = ({ setup, view: { recoveryKey, email, isKeySaved } }: StepProps) => (
  <>
    <p>
      <b>Your recovery key.</b> If you ever forget your sync password, this key is the only way to open your cloud
      library. Nobody else, including {COMPANY}, can recover it.
    </p>
    <RecoveryKey recoveryKey={recoveryKey} onSave={() => saveRecoveryKeyFile(recoveryKey, email)} />
    <p className="caption">
      Write it down or keep it somewhere safe, away from this computer (for example in your password manager).
    </p>
    <Check checked={isKeySaved} onChange={(isKeySaved) => setup.enter({ isKeySaved })}>
      I have saved my recovery key
    </Check>
  </>
);

export function JoinStep({ setup, view }: StepProps) {
  const { secret, email } = view;
  return (
    <>
      <p>
        <SignedIn email={email} /> This Google Drive already has a {APP_NAME} cloud library. Unlock it to sync its books
        with this computer.
      </p>
      <LibrarySecretField
        secret={secret}
        onChange={(secret) => setup.enter({ secret })}
        passwordHint="The same sync password you chose when you set up cloud sync on your first computer."
      />
      <Remember setup={setup} view={view} />
      <p className="caption">
        Books already on this computer are kept and synced too. If a chapter differs between computers, {APP_NAME} will
        ask which version to keep.
      </p>
      <p className="caption">
        A Google account holds one cloud library, so use cloud sync for one bookshelf per Google account. Another
        bookshelf needs another Google account.
      </p>
    </>
  );
}

export function SyncStep({ setup, view: { step, isStalled } }: StepProps) {
  const { progress } = useCloudStatus();
  const isJoining = step === 'joining';
  return (
    <>
      <Waiting>{isJoining ? 'Unlocking and syncing your books…' : 'Encrypting and uploading your books…'}</Waiting>
      <SyncProgressPicture progress={progress} joining={isJoining} />
      {progress ? (
        <SyncProgressBar progress={progress} />
      ) : (
        <p className="caption">Getting ready: checking your books and your cloud library…</p>
      )}
      {isStalled && (
        <ErrorBanner>
          {`Nothing has moved for a minute. Check your internet connection. ${APP_NAME} keeps trying and stops with a message if Google Drive does not answer.${setup.canLeave ? ' You can also let it carry on in the background.' : ''}`}
        </ErrorBanner>
      )}
      <p className="caption">
        {isJoining
          ? 'Books from your cloud library are added to this computer; nothing here is deleted.'
          : 'Your books on this computer are not changed; only encrypted copies are sent.'}
      </p>
    </>
  );
}

export const FailedStep = ({ view: { failure, isRestSynced } }: StepProps) => (
  <>
    <ErrorBanner>{failure}</ErrorBanner>
    <p>
      {isRestSynced ? 'Everything else is synced.' : 'Your books on this computer are safe.'} Cloud sync stays on and
      tries again every few minutes, or you can try again now.
    </p>
    {!isRestSynced && (
      <p className="caption">
        If it keeps failing, check your internet connection, or turn cloud sync off for now and set it up again later.
      </p>
    )}
  </>
);
