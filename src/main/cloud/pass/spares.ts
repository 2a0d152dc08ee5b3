import { textOf } from '../../../shared/book/values.ts';
import type { DriveFile } from '../drive.ts';
import type { Engine } from '../engine.ts';
import { seriesKey } from '../folders/target.ts';
import { fetchRecord } from '../library/records.ts';

/**
 * Two computers may make a record at the same moment, and Drive keeps both. The one that does not count is removed by the
 * computer that wrote it, once what it says has gone into the other.
 */
export async function removeSpares(engine: Engine, all: DriveFile[], counting: Map<string, DriveFile>): Promise<void> {
  const { state, drive, dirty, foreignSpares } = engine;
  const spares = all.filter((file) => /^[bs]_/.test(file.name) && counting.get(file.name)?.id !== file.id);
  for (const file of spares) {
    if (foreignSpares.has(file.id)) continue;
    const payload = await fetchRecord(engine, file);
    if (payload?.deviceId !== state.deviceId) {
      foreignSpares.add(file.id);
      continue;
    }
    const [bookId, seriesId] = [textOf(payload.bookId), textOf(payload.seriesId)];
    const known = bookId ? state.books.get(bookId) : state.series.get(seriesId);
    const isWaiting = dirty.has(bookId || seriesKey(seriesId));
    if (known && known.recordId === counting.get(file.name)?.id && !isWaiting) await drive.remove(file.id);
  }
}
