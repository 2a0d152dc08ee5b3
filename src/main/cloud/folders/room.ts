import { statfs } from 'node:fs/promises';
import { inTime } from '../../inTime.ts';
import { SyncError } from '../syncError.ts';

const MB = 2 ** 20;
/** So much stays free for what the writer saves meanwhile. */
const RESERVE = 32 * MB;

/**
 * Fails where the disk of a folder has no room for what is to come. To find that out by filling it would leave no place
 * for the writer's own saves, again with every sync.
 */
export async function requireRoom(folder: string, label: string, sizes: readonly number[]): Promise<void> {
  const bytes = sizes.reduce((sum, size) => sum + size, 0);
  const disk = await inTime(folder, () => statfs(folder)).catch(() => undefined);
  // Some network drives do not tell.
  if (!disk?.blocks || !(bytes + RESERVE > disk.bavail * disk.bsize)) return;
  throw new SyncError(
    'NO_ROOM',
    `The disk is too full for “${label}” (${Math.ceil(bytes / MB)} MB). It will come once there is room.`,
  );
}
