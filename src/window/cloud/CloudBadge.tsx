import './cloud.css';
import { cloudAllowed } from '../../shared/offline.ts';
import { useApp } from '../app/context.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { badgeOf } from './badge.ts';
import { useCloudStatus } from './cloudStatus.ts';
import { openCloudDialog } from './openCloudDialog.ts';

/** The state of the sync in a few words, in the bar of a screen. It leads to whatever needs the writer. */
export function CloudBadge({ compact = false }: { compact?: boolean }) {
  const { settings, openSettings } = useApp();
  const status = useCloudStatus();
  const badge = cloudAllowed(settings.offlineMode) && badgeOf(status);
  if (!badge) return null;
  const { shown, label, tooltip, warns, waits } = badge;
  const press = () => {
    if (shown === 'conflict') openCloudDialog('conflicts');
    else if (shown === 'locked') openCloudDialog('unlock');
    else openSettings('cloud');
  };
  return (
    <button
      type="button"
      className={`${compact ? 'icon-btn' : 'btn quiet'} cloud-badge ${warns ? 'warn' : ''} ${waits ? 'waits' : ''}`}
      title={tooltip}
      aria-label={waits ? `${label}, changes waiting to sync` : label}
      onClick={press}
    >
      {shown === 'syncing' ? <Spinner size={16} /> : <Icon name="cloudLock" />}
      {!compact && <span>{label}</span>}
    </button>
  );
}
