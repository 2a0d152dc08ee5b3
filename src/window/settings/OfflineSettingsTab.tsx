import { useState } from 'react';
import { cloudAllowed, OFFLINE_MODES, type OfflineMode, offlineMode } from '../../shared/offline.ts';
import { useApp } from '../app/context.ts';
import { ipcInvoke, messageOf } from '../app/request.ts';
import { useCloudStatus } from '../cloud/cloudStatus.ts';
import { useDialogs } from '../kit/dialogService.ts';
import { Icon } from '../kit/Icon.tsx';
import type { IconName } from '../kit/icons.ts';
import { useToast } from '../kit/toast.ts';

const OFFLINE_MODE_ICONS: Record<OfflineMode, IconName[]> = {
  normal: ['shield'],
  noai: ['robotOff'],
  nocloud: ['cloudOff'],
  offline: ['robotOff', 'cloudOff'],
};

/** Whether the writer's work may leave this computer. A choice here is in force at once. */
export function OfflineSettingsTab() {
  const { settings, reloadSettings } = useApp();
  const { enabled } = useCloudStatus();
  const dialogs = useDialogs();
  const toast = useToast();
  const [isBusy, setIsBusy] = useState(false);
  const current = offlineMode(settings.offlineMode);
  const isPaused = !cloudAllowed(current) && enabled;

  const run = async (action: () => Promise<unknown>) => {
    setIsBusy(true);
    await action().catch((error) => toast(messageOf(error), { kind: 'error' }));
    setIsBusy(false);
  };
  const choose = async (mode: OfflineMode) => {
    if (mode === current || isBusy) return;
    const stopsSync = !cloudAllowed(mode) && cloudAllowed(current) && enabled;
    const cloudChoice = stopsSync
      ? await dialogs.choose({
          title: 'Cloud sync is on',
          message: 'Nothing will be sent to or received from Google Drive either way.',
          width: 520,
          options: [
            {
              id: 'pause',
              label: 'Pause cloud sync',
              detail:
                'Keeps your sign-in, sync password and cloud copy. Changes you make meanwhile sync when you switch back to Everything on or No AI.',
            },
            {
              id: 'off',
              label: 'Turn cloud sync off',
              detail:
                'Signs out and forgets the sync password on this computer. Your books and the cloud copy stay; to sync again, switch back and set up cloud sync.',
            },
          ],
        })
      : undefined;
    if (cloudChoice === null) return;
    await run(async () => {
      await (cloudChoice ? ipcInvoke('offline:set', mode, cloudChoice) : ipcInvoke('offline:set', mode));
      await reloadSettings();
    });
  };
  const turnSyncOff = async () => {
    const isSure = await dialogs.confirm({
      title: 'Turn cloud sync off?',
      message:
        'Marrowleaf signs out of Google Drive and forgets the sync password on this computer. Your books here and the cloud copy stay. To sync again, switch Offline mode back and set up cloud sync.',
      confirmLabel: 'Turn off',
    });
    if (isSure) await run(() => ipcInvoke('cloud:turnOff'));
  };
  return (
    <>
      <p className="small muted">
        Offline mode decides whether your book content (chapters, notes, pictures and book details) may leave this
        computer for AI services or cloud sync. Checking for updates still goes online and never includes your writing.
        A change here takes effect at once.
      </p>
      <div role="radiogroup" aria-label="Offline mode" data-no-dirty>
        {OFFLINE_MODES.map(({ id, label, desc }) => (
          <label key={id} className="option check">
            <input
              type="radio"
              name="offline"
              checked={id === current}
              aria-disabled={isBusy} // a disabled one would take the keyboard's place with it
              onChange={() => void choose(id)}
            />
            <span>
              <b>{label}</b>
              <small className="caption">{desc}</small>
            </span>
            <span className="gap" />
            {OFFLINE_MODE_ICONS[id].map((icon) => (
              <Icon key={icon} name={icon} />
            ))}
          </label>
        ))}
      </div>
      {isPaused && (
        <div className="banner">
          <Icon name="cloudPause" />
          <p>
            Cloud sync is paused on this computer. Changes made here wait, and sync when you switch to Everything on or
            No AI.
          </p>
          <button type="button" className="btn small" disabled={isBusy} onClick={() => void turnSyncOff()}>
            Turn cloud sync off
          </button>
        </div>
      )}
    </>
  );
}
