import './cloud.css';
import { type ReactNode, useEffect, useState } from 'react';
import { APP_NAME } from '../../shared/brand.ts';
import { cloudAllowed } from '../../shared/offline.ts';
import { PrivacyLink } from '../about/PrivacyLink.tsx';
import { useApp } from '../app/context.ts';
import { countOf } from '../app/format.ts';
import { ipcInvoke } from '../app/request.ts';
import { TextField } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { useSettingsCopy } from '../settings/settingsContext.ts';
import { tabBodies } from '../settings/tabs.ts';
import { refreshCloudStatus, useCloudStatus } from './cloudStatus.ts';
import { EncryptionNote } from './EncryptionNote.tsx';
import { openCloudDialog } from './openCloudDialog.ts';
import { RememberPasswordChoice } from './RememberPasswordChoice.tsx';
import { SyncProgressBar } from './SyncProgressBar.tsx';
import { statusLine } from './statusLine.ts';
import { useCloudActions } from './useCloudActions.ts';

const NAME_LENGTH = 60;

/** How cloud sync stands on this computer, and everything that can be done about it. */
export function CloudSettingsTab() {
  const { configured, enabled, deviceName = '' } = useCloudStatus();
  const { offlineMode } = useApp().settings;
  // What the writer types from here on stays, whatever the status says.
  const [name, setName] = useState(deviceName);
  useEffect(() => {
    refreshCloudStatus().then(
      (status) => setName((now) => (now === deviceName ? (status.deviceName ?? '') : now)),
      () => {},
    );
  }, []);

  if (configured && !cloudAllowed(offlineMode))
    return (
      <Introduction>
        <OfflineNote />
      </Introduction>
    );
  if (!configured)
    return (
      <Introduction>
        <p className="muted">Cloud sync will be available in a coming update of {APP_NAME}.</p>
      </Introduction>
    );
  if (!enabled)
    return (
      <Introduction>
        <Promises />
        <button type="button" className="btn main" onClick={() => openCloudDialog('setup')}>
          <Icon name="cloud" />
          Set up cloud sync…
        </button>
      </Introduction>
    );
  return (
    <>
      <State />
      <ThisComputer name={name} onName={setName} />
      <StopSyncing />
    </>
  );
}

const Heading = ({ children }: { children: ReactNode }) => (
  <h3 className="book-title cloud-heading">
    <Icon name="cloudLock" size={20} />
    {children}
  </h3>
);

const Introduction = ({ children }: { children: ReactNode }) => (
  <>
    <Heading>Encrypted cloud sync with Google Drive</Heading>
    <p>
      Back up your books to your own Google Drive and continue writing on your other computers, such as a desktop and a
      laptop. Sync is off until you turn it on.
    </p>
    <EncryptionNote />
    {children}
  </>
);

function OfflineNote() {
  const { enabled } = useCloudStatus();
  const { showTab } = useSettingsCopy();
  return (
    <div className="banner">
      <Icon name={enabled ? 'cloudPause' : 'cloudOff'} />
      <p>
        {enabled
          ? 'Cloud sync is paused by Offline mode: nothing is sent to or received from Google Drive. Changes made here sync when you switch Offline mode back to Everything on or No AI.'
          : 'Cloud sync is off by Offline mode. To set it up, switch Offline mode back to Everything on or No AI.'}
      </p>
      {tabBodies.offline && (
        <button type="button" className="btn small" onClick={() => showTab('offline')}>
          Offline mode
        </button>
      )}
    </div>
  );
}

const Promises = () => (
  <ul className="points">
    <li>
      Chapters you change are sent about a minute after you stop typing, and everything syncs every few minutes, when
      you leave a book and when you close {APP_NAME}.
    </li>
    <li>If the same chapter was changed on two computers, {APP_NAME} shows both versions and asks which to keep.</li>
    <li>A recovery key, which you save at setup, unlocks your cloud library if you forget your sync password.</li>
    <li>
      It is also a secure backup: if the books on a computer are lost, turn on cloud sync there with your sync password
      (the same one you chose when you set up cloud sync) or your recovery key, and {APP_NAME} restores them from your
      Google Drive.
    </li>
    <li>Your AI keys and settings are never synced.</li>
  </ul>
);

function State() {
  const status = useCloudStatus();
  const { state, email, books = 0, progress, conflicts } = status;
  return (
    <section className="flow">
      <Heading>Encrypted cloud sync is on</Heading>
      <dl className="pairs beside">
        <dt>Google account</dt>
        <dd>
          <b>{email || '—'}</b>
        </dd>
        <dt>Status</dt>
        <dd>{statusLine(status)}</dd>
        <dt>Books synced</dt>
        <dd>{books}</dd>
        {progress && (
          <>
            <dt>Progress</dt>
            <dd>
              <SyncProgressBar progress={progress} />
            </dd>
          </>
        )}
        {conflicts > 0 && (
          <>
            <dt>Conflicts</dt>
            <dd>
              <button type="button" className="link" onClick={() => openCloudDialog('conflicts')}>
                Review {countOf(conflicts, 'conflict')}…
              </button>
            </dd>
          </>
        )}
      </dl>
      <NextStep state={state} />
    </section>
  );
}

/** The one thing to do now. */
function NextStep({ state }: { state: string }) {
  const { runCloudAction } = useCloudActions();
  if (state === 'locked')
    return (
      <button type="button" className="btn main" onClick={() => openCloudDialog('unlock')}>
        <Icon name="lock" />
        Unlock…
      </button>
    );
  if (state === 'signedOut' || state === 'missing')
    return (
      <button type="button" className="btn main" onClick={() => openCloudDialog('setup')}>
        Set up again…
      </button>
    );
  return (
    <button
      type="button"
      className="btn"
      aria-disabled={state === 'syncing'} // a disabled one would take the keyboard's place with it
      onClick={() => state !== 'syncing' && runCloudAction(() => ipcInvoke('cloud:syncNow'))}
    >
      <Icon name="refresh" />
      Sync now
    </button>
  );
}

function ThisComputer({ name, onName }: { name: string; onName: (name: string) => void }) {
  const { keyMode, canRemember } = useCloudStatus();
  const { runCloudAction } = useCloudActions();
  const setRemember = (remember: boolean) =>
    runCloudAction(
      () => ipcInvoke('cloud:setKeyMode', remember ? 'remember' : 'ask'),
      remember
        ? 'The sync password is remembered on this computer.'
        : `${APP_NAME} will ask for the sync password at every start.`,
    );
  return (
    <section className="group">
      <h3>This computer</h3>
      <TextField
        label="Name shown on your other computers"
        maxLength={NAME_LENGTH}
        value={name}
        onChange={({ target }) => onName(target.value)}
        onBlur={() => runCloudAction(() => ipcInvoke('cloud:setDeviceName', name))}
      />
      <div className="field">
        <span>Sync password</span>
        <RememberPasswordChoice remember={keyMode === 'remember'} canRemember={canRemember} onChange={setRemember} />
      </div>
      <div className="row">
        <button type="button" className="btn" onClick={() => openCloudDialog('password')}>
          Change password…
        </button>
        <button type="button" className="btn" onClick={() => openCloudDialog('recovery')}>
          New recovery key…
        </button>
      </div>
      <EncryptionNote compact />
    </section>
  );
}

function StopSyncing() {
  const { confirmTurnOffSync, confirmDeleteCloudLibrary } = useCloudActions();
  return (
    <section className="group">
      <h3>Stop syncing</h3>
      <div className="row">
        <button type="button" className="btn" onClick={confirmTurnOffSync}>
          Turn off on this computer
        </button>
        <button type="button" className="btn danger quiet" onClick={confirmDeleteCloudLibrary}>
          Delete cloud library…
        </button>
      </div>
      <p className="caption">
        See also <PrivacyLink label="the privacy policy" />.
      </p>
    </section>
  );
}
