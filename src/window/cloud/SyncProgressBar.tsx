import './cloud.css';
import type { SyncProgress } from '../../shared/cloud/types.ts';
import { progressLine, shareDone } from './syncProgress.ts';

export function SyncProgressBar({ progress }: { progress: SyncProgress | null | undefined }) {
  if (!progress) return null;
  return (
    <div>
      <progress value={shareDone(progress)} max={100} aria-label="Cloud sync progress" />
      <p className="caption sync-line">{progressLine(progress)}</p>
    </div>
  );
}
