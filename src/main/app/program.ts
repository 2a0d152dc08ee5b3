import type { MenuState } from '../../shared/app/types.ts';
import type { EventArgs, EventName } from '../../shared/channels/index.ts';
import type { Settings } from '../../shared/settings/types.ts';
import type { WhatsNewInfo } from '../../shared/update/types.ts';
import type { Desktop, Shell, ShellWindow } from '../../shell/index.ts';
import type { CloudSync } from '../cloud/cloudSync.ts';
import type { Library } from '../library/index.ts';
import type { SettingsStores } from '../settings/stores.ts';
import type { Updater } from '../updater/index.ts';
import type { Closing } from './closing.ts';

/** Long work that a change of the Offline mode or of the bookshelf ends. */
interface BackgroundWork {
  /** The provider that a run of many questions goes on asking. */
  asks?: string | undefined;
  /** Complete when nothing of it runs any more; what it has done is kept. */
  stop(): Promise<void>;
}

/** The running program: the services that requests and other services reach each other by. */
export interface Program {
  readonly version: string;
  /** What shows the windows, and the engine in it; known before a page can ask. */
  browser: { product: string; engine: string };
  readonly desktop: Desktop;
  readonly stores: SettingsStores;
  readonly library: Library;
  /** The bookshelf is read once while the browser starts, so that the page's first question is answered quickly. */
  firstLook?: Promise<unknown>;
  readonly watcher: { start(): Promise<void>; stop(): Promise<void> };
  readonly updater: Updater;
  /** In force. Opening another bookshelf puts its record here; nothing else replaces it. */
  settings: Settings;
  /** Set while another bookshelf opens, or the open one comes back: one at a time. */
  isOpeningShelf?: boolean;
  /** What the writer has to know about the settings; shown when the page loads. */
  warning: string | null;
  /** Nothing before the main window is made and after it has closed. */
  window?: ShellWindow;
  closing?: Closing;
  /** Opens one more window; there while the main window is. */
  openWindow?: Shell['open'];
  /** The window that shows a print PDF; it goes with the main window. */
  preview?: { close(): Promise<void> } | undefined;
  menu: MenuState;
  /** None at the start and while another bookshelf opens. */
  cloud?: CloudSync;
  makeCloud?(): Promise<CloudSync>;
  /** Complete when cloud sync is there, if the open bookshelf gets one. */
  cloudMade?: Promise<void>;
  /** All that waits for an AI service, long runs and single questions; `asAiWork` adds to it. */
  readonly aiWork: Set<BackgroundWork>;
  /** What is under way and writes the writer's texts; `asWriting` adds to it. */
  readonly writing: Set<Promise<unknown>>;
  /** When the last of them ended, by `performance.now()`. */
  wroteAt?: number;
  whatsNew: WhatsNewInfo | null;
}

/** Tells the window something; dropped while there is none. */
export function send<E extends EventName>(program: Pick<Program, 'window'>, event: E, ...payload: EventArgs<E>): void {
  void program.window?.send(event, payload[0]);
}

/** Ends all work that sends text to an AI, or the runs that go on asking `provider`, and waits for it. */
export const stopAiWork = ({ aiWork }: Pick<Program, 'aiWork'>, provider?: string): Promise<unknown> =>
  Promise.allSettled(
    [...aiWork].filter((work) => provider === undefined || work.asks === provider).map((work) => work.stop()),
  );

/** Runs work that waits for an AI service. `stopAiWork` ends it by the signal that it gets. */
export async function asAiWork<Result>(
  { aiWork }: Pick<Program, 'aiWork'>,
  run: (signal: AbortSignal) => Promise<Result>,
  asks?: string,
): Promise<Result> {
  const controller = new AbortController();
  const running = run(controller.signal);
  const work: BackgroundWork = {
    asks,
    async stop() {
      controller.abort();
      await running.catch(() => {});
    },
  };
  aiWork.add(work);
  try {
    return await running;
  } finally {
    aiWork.delete(work);
  }
}

/** Has the end of the program wait for some work, as for all that writes the writer's texts. */
export async function asWriting<Result>(
  program: Pick<Program, 'writing' | 'wroteAt'>,
  work: Promise<Result>,
): Promise<Result> {
  program.writing.add(work);
  try {
    return await work;
  } finally {
    program.writing.delete(work);
    program.wroteAt = performance.now();
  }
}

export function addWarning(program: Pick<Program, 'warning'>, warning: string): void {
  program.warning = program.warning ? `${program.warning}\n\n${warning}` : warning;
}

/**
 * Opens a page in the writer's browser or a mail in their mail program; any other address is refused. What
 * is handed on has no quotation marks: they could end the argument that the other program gets.
 */
export async function openLink(desktop: Desktop, address: string): Promise<void> {
  if (!/^(https:\/\/|mailto:)/.test(address)) throw new Error('Only https and mailto links can be opened.');
  await desktop.openLink(address.startsWith('mailto:') ? plainMail(address) : new URL(address).href);
}

/** A mail with address, subject and text alone: some mail programs would attach a file that a link names. */
function plainMail(link: string): string {
  const { pathname, searchParams } = new URL(link);
  const parts = ['subject', 'body'].flatMap((name) => {
    const text = searchParams.get(name);
    return text === null ? [] : `${name}=${encodeURIComponent(text)}`;
  });
  const to = decodeURIComponent(pathname).replace(/\p{Cc}/gu, ''); // a line break would begin another header
  return `mailto:${encodeURI(to)}${parts.length ? `?${parts.join('&')}` : ''}`;
}
