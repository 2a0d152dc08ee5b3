import { type Program, stopAiWork } from '../app/program.ts';
import { EXIT_SYNC_MS, isActive } from '../cloud/cloudSync.ts';
import { messageOf } from '../libraryError.ts';
import { setCustomFonts } from '../pdf/fonts/fonts.ts';
import { fontsDir } from '../settings/paths.ts';

/** Makes the open bookshelf's folder ready and starts what works on it. Answers why the folder is not ready. */
export async function startShelf(program: Program): Promise<string | undefined> {
  applyFonts(program);
  const reason = await program.library.ensure().then(() => undefined, messageOf);
  await resumeShelf(program);
  return reason;
}

/** Puts the open bookshelf's own fonts in force: when it opens, and whenever they change. */
export const applyFonts = ({ settings }: Pick<Program, 'settings'>): void =>
  setCustomFonts(settings.customFonts, fontsDir(settings.libraryPath));

/** Starts the watcher and cloud sync. The program goes on without what does not start. */
export async function resumeShelf(program: Program): Promise<void> {
  await program.watcher.start().catch((error) => console.error('[watcher]', messageOf(error)));
  program.cloud = program.makeCloud?.();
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
  const { cloud } = program;
  program.cloud = undefined; // from here on no request reaches it
  if (isActive(cloud)) await cloud.exitSync(EXIT_SYNC_MS).catch(() => {});
  await cloud?.dispose();
  await program.watcher.stop();
}
