import { cloudAllowed } from '../../shared/offline.ts';
import { useApp } from '../app/context.ts';
import { Icon } from '../kit/Icon.tsx';
import { useCloudStatus } from './cloudStatus.ts';
import { openCloudDialog } from './openCloudDialog.ts';

/** Below the bookshelf: cloud sync cannot go on without the writer. */
export function CloudNoticeBanner() {
  const { settings, openSettings } = useApp();
  const { enabled, state, error } = useCloudStatus();
  if (!enabled || !cloudAllowed(settings.offlineMode)) return null;
  if (state === 'locked')
    return (
      <div className="banner">
        <Icon name="cloudLock" />
        <p>Cloud sync is waiting for your sync password before it syncs your books.</p>
        <button type="button" className="btn main small" onClick={() => openCloudDialog('unlock')}>
          Unlock
        </button>
      </div>
    );
  if (state !== 'signedOut' && state !== 'missing') return null;
  return (
    <div className="banner warn">
      <Icon name="alert" />
      <p>{error || 'Cloud sync needs your attention.'}</p>
      <button type="button" className="btn small" onClick={() => openSettings('cloud')}>
        Open settings
      </button>
    </div>
  );
}
