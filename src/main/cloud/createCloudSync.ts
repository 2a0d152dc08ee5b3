import { within } from '../within.ts';
import * as account from './account.ts';
import * as books from './books.ts';
import type { CloudSync } from './cloudSync.ts';
import { EXIT_SYNC_MS } from './cloudSync.ts';
import { conflicts, resolveConflict } from './conflicts.ts';
import type { CloudSyncDeps } from './deps.ts';
import { Engine } from './engine.ts';
import { hasChanged } from './folders/past.ts';
import { bookTarget, type SyncTarget, seriesTarget } from './folders/target.ts';
import { mapToEnd } from './mapToEnd.ts';
import { noteRestoredFonts } from './pass/fonts.ts';
import { lookAtShelf, targetsOn } from './pass/shelfNow.ts';
import { sync } from './pass/sync.ts';
import { markDirty, scheduleFullSyncs, stopTimers, syncLater } from './timers.ts';

/** Milliseconds from the start to the first pass, and from the end of a pause to the next. */
const FIRST_PASS = 4000;
const RESUME = 500;
/** A pass may go on for so long with the book that it is at when the bookshelf is left. */
const LAST_BOOK = 5000;

/** What was restored from a backup has to be seen before the writer goes on in it, also without a connection. */
async function noteRestored(engine: Engine): Promise<void> {
  await noteRestoredFonts(engine);
  const targets = targetsOn(engine, await lookAtShelf(engine));
  await mapToEnd(targets, 2, (target) => hasChanged(engine, target));
}

/** Makes the cloud sync of the open bookshelf. */
export function createCloudSync(deps: CloudSyncDeps): CloudSync {
  const engine = new Engine(deps);

  const stop = () => {
    stopTimers(engine);
    engine.auth.cancel();
  };

  /** Marks a folder when it differs from what last synced. */
  const noteChange = async (of: () => Promise<SyncTarget>) => {
    if (!engine.settings.enabled || !engine.isLoaded) return;
    const target = await of();
    if ((await hasChanged(engine, target)) && !engine.dirty.has(target.plan)) markDirty(engine, target.plan);
  };

  const resume = () => {
    const { settings } = engine;
    if (!settings.enabled) return engine.setPhase('off');
    engine.refreshToken = deps.unprotect(settings.token);
    if (!engine.refreshToken)
      return engine.setPhase('signedOut', 'Sign in to Google Drive again in Settings → Cloud sync.');
    const dataKey = settings.keyMode === 'remember' && deps.unprotect(settings.dataKey);
    if (dataKey) engine.unlock(Buffer.from(dataKey, 'base64'));
    if (!engine.keys) return engine.setPhase('locked');
    engine.setPhase('ok');
    scheduleFullSyncs(engine);
    syncLater(engine, FIRST_PASS);
  };

  return {
    status: () => engine.status(),
    async start() {
      await engine.load();
      resume();
      if (engine.settings.enabled) await noteRestored(engine);
    },
    stop,
    async dispose() {
      engine.isDisposed = true;
      stop();
      if (engine.running) await within(LAST_BOOK, engine.running);
      await engine.endPass();
      engine.threads.end();
    },
    offlineChanged() {
      engine.tellState();
      if (!engine.isReady) return;
      scheduleFullSyncs(engine);
      syncLater(engine, RESUME);
    },

    signIn: () => account.signIn(engine),
    cancelSignIn: () => account.cancelSignIn(engine),
    create: (secrets) => account.create(engine, secrets),
    begin: () => account.begin(engine),
    join: (secrets) => account.join(engine, secrets),
    unlock: (secrets) => account.unlock(engine, secrets),
    changePassword: (secrets) => account.changePassword(engine, secrets),
    newRecoveryKey: (secrets) => account.newRecoveryKey(engine, secrets),
    setKeyMode: (mode) => account.setKeyMode(engine, mode),
    setDeviceName: (name) => account.setDeviceName(engine, name),
    turnOff: () => account.turnOff(engine),
    deleteCloudCopy: () => account.deleteCloudCopy(engine),

    sync: (options) => sync(engine, options),
    syncNow: () => sync(engine),
    markDirty: (key) => markDirty(engine, key),
    noteDiskChange: (id) =>
      noteChange(async () => bookTarget(engine, { id, title: '', ...(await deps.library.locate(id)) })).catch(() => {}),
    noteSeriesDiskChange: (id) =>
      noteChange(async () => seriesTarget(engine, await deps.library.characters.locateSeries(id))).catch(() => {}),
    exitSync: (timeout = EXIT_SYNC_MS) => books.exitSync(engine, timeout),

    beforeOpen: (bookId, title) => books.beforeOpen(engine, bookId, title),
    bookClosed: (bookId) => books.bookClosed(engine, bookId),
    noteDeleted: (bookId) => books.noteDeleted(engine, bookId),
    noteSeriesDeleted: (seriesId) => books.noteSeriesDeleted(engine, seriesId),
    conflicts: () => conflicts(engine),
    resolve: (id, choice) => resolveConflict(engine, id, choice),
  };
}
