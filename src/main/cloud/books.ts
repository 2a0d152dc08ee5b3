import type { CloudStatus, OpenElsewhereInfo } from '../../shared/cloud/types.ts';
import { within } from '../within.ts';
import type { Engine } from './engine.ts';
import { seriesKey } from './folders/target.ts';
import { listLibrary, namesOf } from './library/records.ts';
import { openElsewhere, writePresence } from './pass/presence.ts';
import { sync } from './pass/sync.ts';
import { markDirty, syncUnasked } from './timers.ts';

/** Milliseconds that a book waits for its latest version before it opens, and the end of the program for its last steps. */
const OPEN_LIMIT = 8000;
const PRESENCE_LIMIT = 3000;

/** Brings a book up to date before it opens, and tells whether another computer has it open. It never fails. */
export async function beforeOpen(
  engine: Engine,
  bookId: string,
  title = '',
): Promise<{ elsewhere: OpenElsewhereInfo | null }> {
  engine.openBook = { bookId, title };
  if (!engine.isReady) return { elsewhere: null };
  try {
    await within(OPEN_LIMIT, sync(engine, { only: bookId }));
    const listing = namesOf(await listLibrary(engine, ['p']));
    const elsewhere = await openElsewhere(engine, bookId, listing.values());
    await writePresence(engine, listing).catch(() => {});
    return { elsewhere };
  } catch {
    return { elsewhere: null };
  }
}

/** The writer has left a book: it goes up, and the other computers hear that it is free. */
export function bookClosed(engine: Engine, bookId: string): CloudStatus {
  if (engine.openBook?.bookId === bookId) engine.openBook = undefined;
  if (engine.isReady)
    void sync(engine, { only: bookId })
      .then(async () => writePresence(engine, namesOf(await listLibrary(engine, ['p']))))
      .catch(() => {});
  return engine.status();
}

/** A book was deleted here. The other computers follow, unless they have changed it. */
export async function noteDeleted(engine: Engine, bookId: string): Promise<void> {
  await engine.load();
  const { state, settings } = engine;
  if (!settings.enabled) return;
  // Also one that nothing is known of: it may be on its way up for the first time.
  if (!state.deleted.includes(bookId)) state.deleted.push(bookId);
  await engine.save();
  syncUnasked(engine);
  markDirty(engine, bookId);
}

export async function noteSeriesDeleted(engine: Engine, seriesId: string): Promise<void> {
  await engine.load();
  const { state, settings } = engine;
  if (!settings.enabled) return;
  if (!state.deletedSeries.includes(seriesId)) state.deletedSeries.push(seriesId);
  await engine.save();
  markDirty(engine, seriesKey(seriesId));
}

/** Before the program ends or the bookshelf is left: sends up what changed here. It never fails. */
export async function exitSync(engine: Engine, timeoutMs: number): Promise<void> {
  if (!engine.isReady) return;
  engine.openBook = undefined;
  // Asked for during a pass, this one waits for it, and both have to end in time.
  await within(timeoutMs, sync(engine, { exit: true })).catch(() => {});
  if (engine.keys && engine.presenceId) await within(PRESENCE_LIMIT, writePresence(engine)).catch(() => {});
}
