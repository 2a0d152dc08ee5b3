import { takingTurns } from '../../shared/inTurn.ts';
import type { Settings, SettingsChange } from '../../shared/settings/types.ts';
import { addWarning, type Program, send, stopAiWork } from '../app/program.ts';
import { EXIT_SYNC_MS, isActive } from '../cloud/cloudSync.ts';
import { messageOf } from '../libraryError.ts';
import { logFailure } from '../log.ts';
import { setCustomFonts } from '../pdf/fonts/fonts.ts';
import { applyChange } from '../settings/bundle.ts';
import { fontsDir } from '../settings/paths.ts';

/** Milliseconds between two looks for a bookshelf that could not be reached when it was to open. */
const RETURN_LOOK = 1000;

/** Makes the open bookshelf's folder ready and starts what works on it. One that cannot be reached is waited for. */
export async function startShelf(program: Program): Promise<void> {
  applyFonts(program);
  if (!(await program.library.isReachable())) return awaitShelf(program);
  await program.library
    .ensure()
    .catch((error) =>
      addWarning(
        program,
        `The bookshelf folder "${program.settings.libraryPath}" could not be prepared (${messageOf(error)}). Open another bookshelf with Change… on the bookshelf.`,
      ),
    );
  await resumeShelf(program);
}

/**
 * Opens the bookshelf once it is there, its settings with it: those in force are not its own. Until then nothing watches
 * or syncs it.
 */
function awaitShelf(program: Program, settings = program.settings): void {
  const look = async () => {
    if (program.settings !== settings) return; // another one is open
    if (program.isOpeningShelf || !(await program.library.isReachable())) return awaitShelf(program, settings);
    program.isOpeningShelf = true;
    try {
      await openAgain(program);
    } catch (error) {
      logFailure('bookshelf come back', error);
      awaitShelf(program);
    } finally {
      program.isOpeningShelf = false;
    }
  };
  setTimeout(look, RETURN_LOOK).unref();
}

/** What the writer has set that is not in the bookshelf's file, by the record that has it in force. */
const unsaved = new WeakMap<Settings, readonly SettingsChange[]>();

/** Notes a change that could not be saved with the bookshelf; without one, all is saved. */
export function noteUnsaved(settings: Settings, change?: SettingsChange): void {
  if (change) unsaved.set(settings, [...(unsaved.get(settings) ?? []), change]);
  else unsaved.delete(settings);
}

/** A change that the writer saves while the bookshelf comes back goes into the settings that come with it. */
export const settingsInTurn = takingTurns();

async function openAgain(program: Program): Promise<void> {
  const takeOver = async () => {
    const changes = unsaved.get(program.settings) ?? [];
    Object.assign(program, await program.stores.reloadSettings(program.settings));
    for (const change of changes) applyChange(program.settings, change);
    if (changes.length) await program.stores.saveSettings(program.settings);
  };
  await settingsInTurn(() => program.library.serial(takeOver));
  await startShelf(program);
  send(program, 'bookshelf:back'); // all that the page shows depends on the settings
}

/** Puts the open bookshelf's own fonts in force: when it opens, and whenever they change. */
export const applyFonts = ({ settings }: Pick<Program, 'settings'>): void =>
  setCustomFonts(settings.customFonts, fontsDir(settings.libraryPath));

/** Starts the watcher and cloud sync. The program goes on without what does not start. */
async function resumeShelf(program: Program): Promise<void> {
  await program.watcher.start().catch((error) => logFailure('watcher', error));
  program.cloudMade = startCloud(program).catch((error) => console.error('[cloud] start', messageOf(error)));
}

async function startCloud(program: Program): Promise<void> {
  program.cloud = await program.makeCloud?.();
  program.cloud?.start().catch((error) => console.error('[cloud] start', messageOf(error)));
}

/**
 * Ends everything that works on the open bookshelf, which stays open. A change of several steps is finished first, or its
 * last steps would find another bookshelf. Cloud sync uploads what changed last.
 */
export async function leaveShelf(program: Program): Promise<void> {
  await stopAiWork(program);
  program.desktop.cancelDialogs(); // a change that waits for one would hold up the others
  await Promise.allSettled(program.writing);
  await program.library.uncopied.keepAll();
  await program.cloudMade;
  const { cloud } = program;
  program.cloud = undefined; // from here on no request reaches it
  if (isActive(cloud)) await cloud.exitSync(EXIT_SYNC_MS).catch(() => {});
  await cloud?.dispose();
  await program.watcher.stop();
}
