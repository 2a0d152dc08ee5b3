import { useEffect, useState } from 'react';
import { APP_NAME } from '../../shared/brand.ts';
import { later } from '../app/later.ts';
import { useIpcEvent } from '../app/useIpcEvent.ts';
import { showBusyOverlay } from '../kit/busyOverlay.ts';
import { useUnasked } from '../kit/unasked.ts';
import { cloudStatus, startCloudStatus, useCloudStatus } from './cloudStatus.ts';
import { type CloudDialogName, receiveCloudDialogs } from './openCloudDialog.ts';

const SyncConflictDialog = later(async () => (await import('./SyncConflictDialog.tsx')).SyncConflictDialog);

const DIALOGS = {
  setup: later(async () => (await import('./setup/CloudSetupDialog.tsx')).CloudSetupDialog),
  unlock: later(async () => (await import('./CloudUnlockDialog.tsx')).CloudUnlockDialog),
  password: later(async () => (await import('./ChangeSyncPasswordDialog.tsx')).ChangeSyncPasswordDialog),
  recovery: later(async () => (await import('./NewRecoveryKeyDialog.tsx')).NewRecoveryKeyDialog),
  conflicts: SyncConflictDialog,
};

/** The place of all cloud dialogs, one at a time, and of what covers the window at its end. */
export function CloudDialogHost() {
  const [name, setName] = useState<CloudDialogName>();
  /** More texts are in conflict than the writer was told of. */
  const [hasNews, setNews] = useState(false);
  const { conflicts } = useCloudStatus();
  const isUnasked = useUnasked(hasNews && !name && conflicts > 0);

  useEffect(() => startCloudStatus(), []);
  useEffect(
    () =>
      receiveCloudDialogs((asked) => {
        setName(asked);
        if (asked === 'conflicts') setNews(false);
      }),
    [],
  );
  useIpcEvent('cloud:conflicts', (count) => {
    if (cloudStatus.noteConflicts(count) && name !== 'conflicts') setNews(true);
  });
  useIpcEvent('cloud:exiting', () =>
    showBusyOverlay('Saving your books to Google Drive…', `${APP_NAME} will close in a moment.`),
  );

  if (isUnasked) return <SyncConflictDialog unasked onClose={() => setNews(false)} />;
  const Dialog = name && DIALOGS[name];
  return Dialog ? <Dialog key={name} onClose={() => setName(undefined)} /> : null;
}
