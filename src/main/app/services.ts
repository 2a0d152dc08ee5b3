import { CHANNELS, type Channel, type IpcReply } from '../../shared/channels/index.ts';
import { warmUp } from '../ai/warmUp.ts';
import { moveOldSyncState } from '../cloud/stateDir.ts';
import { removeOldPreviews } from '../export/previewFolders.ts';
import { allTakenDown } from '../library/copies/uncopiedOnDisk.ts';
import { Library } from '../library/index.ts';
import { pictureCodec } from '../pictureCodec.ts';
import { allHandlers } from '../requests/index.ts';
import { userData } from '../settings/paths.ts';
import { startShelf } from '../shelf/lifecycle.ts';
import { checkAtStartup, createUpdater, timeIn } from '../updater/index.ts';
import { LibraryWatcher } from '../watcher/index.ts';
import { within } from '../within.ts';
import { relay } from './changes.ts';
import { asWriting, type Program } from './program.ts';
import { answer } from './requests.ts';
import { noteVersionAtStartup } from './whatsNew.ts';

/** What is there before the services are: the settings in force, and the desktop around the windows. */
export type ProgramBase = Pick<Program, 'version' | 'browser' | 'desktop' | 'stores' | 'settings' | 'warning'>;

export interface Services {
  program: Program;
  answer(channel: Channel, args: unknown[]): Promise<IpcReply>;
  /** Complete when all that was asked for so far and writes the writer's texts has ended. */
  written(): Promise<unknown>;
}

/** What the services hear of the start, and what they tell it. */
export interface Start {
  /** Complete when the main window is there. */
  shown: Promise<unknown>;
  /** The start-up screen, which tells how the check for updates goes: then it begins at once. */
  splash?: { setStatus(text: string): void } | undefined;
  /** Gets the check for updates, which ends by itself. */
  onCheck?(check: Promise<void>): void;
}

/** The end of the program waits so long for what nobody asked for: a page may have left thousands of questions in the queue. */
const QUEUE_LIMIT = 3000;

/** Makes everything that works on books, and opens the bookshelf. The program runs on without what does not start. */
export async function startServices(
  base: ProgramBase,
  { shown, splash, onCheck }: Start = { shown: Promise.resolve() },
): Promise<Services> {
  const program = makeProgram(base, shown);
  const handlers = allHandlers(program);
  noteVersionAtStartup(program);
  // The bookshelf's drive may not answer, and holds up no update.
  const check = checkForUpdates(program, { shown, splash });
  onCheck?.(check);
  await removeOldPreviews();
  await moveOldSyncState(program.settings.libraryPath).catch(() => {});
  await startShelf(program);
  program.firstLook = program.library.listBooks().catch(() => {});
  void shown.then(() => warmUp(program));
  return {
    program,
    answer(channel, args) {
      const reply = answer(program, channel, handlers[channel], args);
      const { writes, untilDone = writes !== undefined } = CHANNELS[channel];
      return untilDone ? asWriting(program, reply) : reply;
    },
    async written() {
      const queue = program.library.serial(() => {});
      await Promise.all([...program.writing, within(QUEUE_LIMIT, queue)]);
      await program.library.uncopied.keepAll();
      await allTakenDown();
    },
  };
}

/** The start-up screen has the computer almost for itself; without it, the bookshelf comes first. */
const SPLASH_DELAY = 400;

async function checkForUpdates(program: Program, { shown, splash }: Start): Promise<void> {
  const delay = timeIn(process.env.MARROWLEAF_UPDATE_DELAY_MS) ?? (splash && SPLASH_DELAY);
  if (!splash) await shown;
  await checkAtStartup(program.updater, () => program.settings, { delay, onStatus: (text) => splash?.setStatus(text) });
}

function makeProgram(base: ProgramBase, shown: Promise<unknown>): Program {
  const { desktop } = base;
  const library = new Library({
    getRoot: () => program.settings.libraryPath,
    pauseWatcher: () => watcher.pause(),
    resumeWatcher: () => watcher.resume(),
    moveToTrash: (path, mayAsk) => desktop.moveToTrash(path, mayAsk),
    chooseFile: async ({ title, types }) => (await desktop.showDialog({ kind: 'open', title, types }))[0],
    userData,
    pictures: pictureCodec,
  });
  const watcher = new LibraryWatcher(library, (event, payload) => relay(program, event, payload));
  const program: Program = Object.assign(base, {
    library,
    watcher,
    updater: createUpdater(base),
    menu: { view: 'shelf', dialog: false } as const,
    async makeCloud() {
      await shown; // what it loads would hold up the window
      const { makeCloud } = await import('../cloud/makeCloud.ts');
      return makeCloud(program);
    },
    aiWork: new Set<never>(),
    writing: new Set<never>(),
    whatsNew: null,
  });
  return program;
}
