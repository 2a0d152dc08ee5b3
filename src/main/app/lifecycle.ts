import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import packageJson from '../../../package.json' with { type: 'json' };
import { type Desktop, Shell, scriptedDesktop, systemDesktop, takeInstanceLock } from '../../shell/index.ts';
import { Library } from '../library/index.ts';
import { pictureCodec } from '../library/pictureCodec.ts';
import { allHandlers } from '../requests/index.ts';
import { messageOf } from '../settings/computer.ts';
import { runFolder, userData } from '../settings/paths.ts';
import { defaultSettings } from '../settings/record.ts';
import { SettingsStores } from '../settings/stores.ts';
import { startShelf } from '../shelf/services.ts';
import { LibraryWatcher } from '../watcher/index.ts';
import { Closing } from './closing.ts';
import { carryOut } from './menu.ts';
import { addWarning, openLink, type Program } from './program.ts';
import { registerRequests, relay } from './requests.ts';
import { ALLOWED_ADDRESSES, serveFiles } from './schemes.ts';
import { noteVersionAtStartup } from './whatsNew.ts';
import { createWindow } from './window.ts';

/** How long the end of the program waits for changes of books, and for settings, to reach the disk. */
const LIBRARY_LIMIT = 60_000;
const SETTINGS_LIMIT = 5000;

/** Runs the program from its start to its end. A second start only brings the first one's window forward. */
export async function run(): Promise<void> {
  process.on('unhandledRejection', (error) => console.error('[unhandledRejection]', error));
  process.on('uncaughtException', (error) => console.error('[uncaughtException]', error));
  let onSecondStart = () => {};
  if (!(await takeInstanceLock(userData(), () => onSecondStart()))) return;

  const program = await load();
  onSecondStart = () => void program.window?.focus().catch(() => {});
  const { desktop } = program;
  const shell = await Shell.create({
    profile: join(userData(), 'browser'),
    serve: serveFiles(program),
    allowed: ALLOWED_ADDRESSES,
    onLink: (url) => void openLink(desktop, url).catch(() => {}),
    offScreen: isOffScreen(),
    flags: runFolder() ? ['--remote-debugging-port=0'] : [],
  });
  shell.on('started', (product, engine) => {
    program.browser = { product, engine };
  });
  shell.on('failed', (error) => console.error('[shell]', error));
  // The page and the bookshelf get ready at the same time; requests wait for the bookshelf.
  const ready = openShelf(program);
  registerRequests(shell, program, allHandlers(program), ready);
  const window = await createWindow(program, shell);
  program.window = window;
  console.log(`[startup] window after ${Math.round(performance.now())} ms`);
  program.closing = new Closing(program, window);
  // Whoever ends the program, the page saves first.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void window.askToClose());
  window.on('menu', (item) => void carryOut(program, window, item));
  await ready;
  if (!window.isClosed) await once(window, 'closed');
  program.window = undefined;
  await end(program);
  await shell.quit();
}

const isOffScreen = () => runFolder() !== '' && process.env.MARROWLEAF_SHOW_WINDOWS !== '1';

/** An automated run neither waits for a person nor touches the computer that it runs on. */
const desktopOfRun = (): Desktop => (runFolder() ? scriptedDesktop(join(userData(), 'desktop'), true) : systemDesktop);

/** The services, with the settings in force. Settings that cannot be loaded are left alone: defaults serve instead. */
async function load(): Promise<Program> {
  const desktop = desktopOfRun();
  const stores = new SettingsStores(await desktop.findProtection('Marrowleaf'));
  const loaded = await stores.loadSettings().catch((error) => {
    console.error('[settings]', error);
    stores.holdSettings();
    const warning = `Marrowleaf could not load or save its settings (${messageOf(error)}), so it is using the default settings for now.`;
    return { settings: defaultSettings(), warning };
  });
  const library = new Library({
    getRoot: () => program.settings.libraryPath,
    pauseWatcher: () => watcher.pause(),
    resumeWatcher: () => watcher.resume(),
    moveToTrash: (path) => desktop.moveToTrash(path),
    chooseFile: async ({ title, types }) => (await desktop.showDialog({ kind: 'open', title, types }))[0],
    userData,
    pictures: pictureCodec,
  });
  const watcher = new LibraryWatcher(library, (event, payload) => relay(program, event, payload));
  const program: Program = {
    version: packageJson.version,
    browser: { product: '', engine: '' },
    desktop,
    stores,
    ...loaded,
    library,
    watcher,
    menu: { view: 'shelf', dialog: false },
    aiWork: new Set(),
    whatsNew: null,
  };
  noteVersionAtStartup(program);
  return program;
}

/** The bookshelf's folder and what works on it. The program runs on without them and says so. */
async function openShelf(program: Program): Promise<void> {
  const reason = await startShelf(program);
  if (reason)
    addWarning(
      program,
      `The bookshelf folder "${program.settings.libraryPath}" could not be prepared (${reason}). Open another bookshelf with Change… on the bookshelf.`,
    );
}

/** After the last window: nothing that was asked for before is cut off. */
async function end({ cloud, watcher, library, stores, settings }: Program): Promise<void> {
  cloud?.stop();
  await watcher.stop();
  void stores.saveSettings(settings).catch(() => {});
  await Promise.all([
    within(
      LIBRARY_LIMIT,
      library.serial(() => {}),
    ),
    within(SETTINGS_LIMIT, stores.settingsSaved()),
  ]);
}

const within = (limit: number, work: Promise<unknown>) => Promise.race([work, sleep(limit, undefined, { ref: false })]);
