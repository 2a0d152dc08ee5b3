import { once } from 'node:events';
import { join } from 'node:path';
import packageJson from '../../../package.json' with { type: 'json' };
import { APP_ID, APP_NAME } from '../../shared/brand.ts';
import { INVOKE } from '../../shared/channels/index.ts';
import {
  type Desktop,
  Shell,
  type ShellWindow,
  scriptedDesktop,
  systemDesktop,
  takeInstanceLock,
} from '../../shell/index.ts';
import { messageOf } from '../libraryError.ts';
import { logFailure, logStrayFailures } from '../log.ts';
import { runFolder, userData } from '../settings/paths.ts';
import { defaultSettings } from '../settings/record.ts';
import { SettingsStores } from '../settings/stores.ts';
import { within } from '../within.ts';
import { Closing } from './closing.ts';
import { carryOut } from './menu.ts';
import { openWindows } from './opening.ts';
import { openLink, type Program, stopAiWork } from './program.ts';
import { ALLOWED_ADDRESSES, serveFiles } from './schemes.ts';
import type { ProgramBase, Services, Start } from './services.ts';

/** How long the end of the program waits for changes of books, and for settings, to reach the disk. */
const LIBRARY_LIMIT = 60_000;
const SETTINGS_LIMIT = 5000;
/** And for the bookshelf that was still being opened. */
const START_LIMIT = 5000;

/** Runs the program from its start to its end. A second start only brings the first one's window forward. */
export async function run(): Promise<void> {
  logStrayFailures();
  let onSecondStart = () => {};
  let isEnding = false;
  const isFirst = await takeInstanceLock(userData(), () => {
    onSecondStart();
    return isEnding ? 'ending' : 'here';
  });
  if (!isFirst) return;

  const base = await loadBase();
  const services = Promise.withResolvers<Services>();
  const shell = await makeShell(base, services.promise);
  // The browser takes longest to start. The services load meanwhile, and requests wait for them.
  const check = Promise.withResolvers<void>();
  const opening = openWindows(base, shell, { services: services.promise, check: check.promise });
  const { splash } = opening;
  onSecondStart = () => void splash?.focus();
  services.resolve(loadServices(base, { shown: opening.window, splash, onCheck: check.resolve }));
  const window = await opening.window;
  onSecondStart = () => void (splash?.focus() || window.focus().catch(() => {}));
  const closed = (window.isClosed ? Promise.resolve() : once(window, 'closed')).then(() => {
    isEnding = true;
  });
  // Until the services stand there is nothing to save, and a drive that does not answer can hold them up for ever.
  const close = () => void window.close();
  window.on('closing', close);
  const started = await Promise.race([services.promise, closed.then(() => within(START_LIMIT, services.promise))]);
  window.off('closing', close);
  if (started) await serve(started, shell, window, closed);
  await shell.quit();
}

/** The desktop shell, which passes every request of the window on to the services. */
async function makeShell(base: ProgramBase, services: Promise<Services>): Promise<Shell> {
  const shell = await Shell.create({
    profile: join(userData(), 'browser'),
    serve: serveFiles(services.then(({ program }) => program.library)),
    allowed: ALLOWED_ADDRESSES,
    title: APP_NAME,
    onLink: (url) => void openLink(base.desktop, url).catch(() => {}),
    offScreen: isOffScreen(),
    taskbar: { id: APP_ID, name: APP_NAME },
    // Linux desktops list a window under this name; else it would be one more window of the writer's browser.
    flags: [`--class=${APP_NAME}`, ...(runFolder() ? ['--remote-debugging-port=0'] : [])],
  });
  shell.on('started', (product, engine) => {
    base.browser = { product, engine };
  });
  shell.on('failed', (error) => logFailure('shell', error));
  for (const channel of INVOKE)
    shell.handle(channel, async (...args: unknown[]) => (await services).answer(channel, args));
  return shell;
}

/** Connects the window and the services until the window is closed and all is saved. */
async function serve(
  { program, written }: Services,
  shell: Shell,
  window: ShellWindow,
  closed: Promise<void>,
): Promise<void> {
  console.log(`[startup] window after ${Math.round(performance.now())} ms`);
  program.window = window;
  program.openWindow = (options) => shell.open(options);
  program.closing = new Closing(program, window);
  // Whoever ends the program, the page saves first.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void window.askToClose());
  window.on('menu', (item) => void carryOut(program, window, item));
  await closed;
  program.window = undefined;
  program.openWindow = undefined;
  await program.preview?.close();
  await end(program, written());
}

const isOffScreen = () => runFolder() !== '' && process.env.MARROWLEAF_SHOW_WINDOWS !== '1';

/** An automated run neither waits for a person nor touches the computer that it runs on. */
const desktopOfRun = (): Desktop => (runFolder() ? scriptedDesktop(join(userData(), 'desktop'), true) : systemDesktop);

/** The settings in force. Where they cannot be loaded they are left alone, and defaults serve instead. */
async function loadBase(): Promise<ProgramBase> {
  const desktop = desktopOfRun();
  const stores = new SettingsStores(await desktop.findProtection('Marrowleaf'));
  const loaded = await stores.loadSettings().catch((error) => {
    logFailure('settings', error);
    stores.holdSettings();
    const warning = `${APP_NAME} could not load or save its settings (${messageOf(error)}), so it is using the default settings for now.`;
    return { settings: defaultSettings(), warning };
  });
  return { version: packageJson.version, browser: { product: '', engine: '' }, desktop, stores, ...loaded };
}

const loadServices = async (base: ProgramBase, start: Start) =>
  (await import('./services.ts')).startServices(base, start);

/** After the last window: nothing that was asked for before is cut off, but for what hangs. */
async function end(program: Program, written: Promise<unknown>): Promise<void> {
  const { cloud, desktop, watcher, stores, settings } = program;
  desktop.cancelDialogs(); // a request that waits for one would wait for ever
  cloud?.stop();
  void stopAiWork(program);
  void stores.saveSettings(settings).catch(() => {});
  await Promise.all([
    within(LIBRARY_LIMIT, Promise.allSettled([written, watcher.stop()])),
    within(SETTINGS_LIMIT, stores.settingsSaved()),
  ]);
}
