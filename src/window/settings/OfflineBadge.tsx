import { aiAllowed, cloudAllowed, offlineMode } from '../../shared/offline.ts';
import { useApp } from '../app/context.ts';
import { useCloudStatus } from '../cloud/cloudStatus.ts';
import { Icon } from '../kit/Icon.tsx';

/** What the Offline mode has turned off, in the bar of a screen. It leads to where that is chosen. */
export function OfflineBadge({ compact = false }: { compact?: boolean }) {
  const { settings, openSettings } = useApp();
  const { enabled } = useCloudStatus();
  const mode = offlineMode(settings.offlineMode);
  if (mode === 'normal') return null;
  const hasAi = aiAllowed(mode);
  const hasCloud = cloudAllowed(mode);
  const items = [!hasAi && 'AI features are off', !hasCloud && `cloud sync is ${enabled ? 'paused' : 'off'}`];
  const tooltip = `Offline mode: ${items.filter(Boolean).join(' and ')}. Click to change.`;
  const label = { offline: 'Offline', noai: 'No AI', nocloud: enabled ? 'Sync paused' : 'No cloud sync' }[mode];
  return (
    <button
      type="button"
      className={`${compact ? 'icon-btn' : 'btn quiet'} offline-badge`}
      title={tooltip}
      aria-label={tooltip}
      onClick={() => openSettings('offline')}
    >
      {!hasAi && <Icon name="robotOff" />}
      {!hasCloud && (
        <span className={enabled ? 'faded' : undefined}>
          <Icon name={enabled ? 'cloudPause' : 'cloudOff'} />
        </span>
      )}
      {!compact && <span>{label}</span>}
    </button>
  );
}
