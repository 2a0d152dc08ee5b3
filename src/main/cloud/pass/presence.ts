import { textOf } from '../../../shared/book/values.ts';
import type { OpenElsewhereInfo } from '../../../shared/cloud/types.ts';
import { cloudName, seal, unseal } from '../crypto/index.ts';
import { type DriveFile, isGone } from '../drive.ts';
import type { Engine } from '../engine.ts';

/** A computer that was heard of within so many milliseconds has its book open. */
const PRESENCE_FRESH_MS = 720_000;

/** Tells the other computers which book is open here. */
export async function writePresence(engine: Engine, listing?: Map<string, DriveFile>): Promise<void> {
  const { drive, state, openBook, keys } = engine;
  const name = cloudName(keys!, 'p', state.deviceId);
  const presence = {
    deviceId: state.deviceId,
    device: engine.deviceName,
    bookId: openBook?.bookId,
    title: openBook?.title ?? '',
    beat: new Date().toISOString(),
  };
  const sealed = seal(keys!, Buffer.from(JSON.stringify(presence)), name);
  const known = listing?.get(name)?.id ?? engine.presenceId;
  const updated =
    known !== undefined &&
    (await drive.update(known, sealed).catch((error) => {
      if (!isGone(error)) throw error;
      return undefined;
    }));
  const { id } = updated || (await drive.create(name, sealed, { t: 'p' }));
  engine.presenceId = id;
}

const isFresh = (time: string): boolean => Date.now() - (Date.parse(time) || 0) <= PRESENCE_FRESH_MS;

/** Another computer that has a book open. One whose presence cannot be read is passed over. */
export async function openElsewhere(
  engine: Engine,
  bookId: string,
  listing: Iterable<DriveFile>,
): Promise<OpenElsewhereInfo | null> {
  const { drive, state, keys } = engine;
  const own = cloudName(keys!, 'p', state.deviceId);
  for (const { id, name, modifiedTime } of listing) {
    if (!name.startsWith('p_') || name === own || !isFresh(modifiedTime)) continue;
    try {
      const presence = JSON.parse(unseal(keys!, await drive.download(id), name).toString());
      const beat = textOf(presence.beat);
      if (presence.bookId === bookId && isFresh(beat))
        return { device: textOf(presence.device) || 'another computer', lastActive: beat };
    } catch {}
  }
  return null;
}
