import type { ShellWindow } from '../../shell/index.ts';
import { type CloudSync, EXIT_SYNC_MS, isActive } from '../cloud/cloudSync.ts';
import { type Program, send } from './program.ts';
import { settingOf } from './window.ts';

/** The page is looked after so often, and given up after so many looks at which it had no reason not to answer. */
const LOOK = 1000;
const MOST_LOOKS = 4;
/** A busy computer may take this long to let the page hear that it is to save. */
const BUSY_LIMIT = 20_000;
/** Not even a disk that hardly works keeps the window longer. */
const SLOW_DISK_LIMIT = 60_000;
/** Cloud sync may take this long to upload what changed. */
const EXIT_LIMIT = 32_000;
/** An install that has not ended the program by then has failed. */
const INSTALL_LIMIT = 10_000;

/**
 * Holds the main window's close until its page has saved everything and cloud sync has uploaded what changed here.
 */
export class Closing {
  #program: Program;
  #window: ShellWindow;
  #mayClose = false;
  #upload: Promise<void> | undefined;
  #fallback: NodeJS.Timeout | undefined;

  constructor(program: Program, window: ShellWindow) {
    this.#program = program;
    this.#window = window;
    window.on('closing', () => this.#ask());
    window.on('flushed', () => void this.#finish());
    window.once('closed', () => clearTimeout(this.#fallback));
  }

  /** The page has saved already: for the updater, which ends the program to install. Holds again if that fails. */
  letGo(): void {
    this.#mayClose = true;
    setTimeout(() => {
      this.#mayClose = false;
    }, INSTALL_LIMIT).unref();
  }

  /** The writer is asked first, for as long as they take. Who stays closes the window anew. */
  hold(): void {
    clearTimeout(this.#fallback);
  }

  #ask(): void {
    this.#program.settings.window = settingOf(this.#window.place);
    if (this.#mayClose) this.#close();
    else this.#awaitFlush(this.#window.send('app:flush'));
  }

  /** While a change is being written the page waits for it, and may have more to save behind it. */
  #awaitFlush(heard: Promise<void>): void {
    const start = performance.now();
    let hasHeard = false;
    void heard.then(() => {
      hasHeard = true;
    });
    let looks = 0;
    const look = () => {
      const limit = this.#isWriting() ? SLOW_DISK_LIMIT : hasHeard ? 0 : BUSY_LIMIT;
      looks = performance.now() - start < limit ? 0 : looks + 1;
      if (looks < MOST_LOOKS) this.#fallback = setTimeout(look, LOOK);
      else this.#close();
    };
    clearTimeout(this.#fallback);
    this.#fallback = setTimeout(look, LOOK);
  }

  /** Chapters that are changed one after another leave moments in which none is being written. */
  #isWriting(): boolean {
    const { writing, wroteAt = -LOOK } = this.#program;
    return writing.size > 0 || performance.now() - wroteAt < LOOK;
  }

  async #finish(): Promise<void> {
    if (!this.#upload) clearTimeout(this.#fallback);
    const { cloud } = this.#program;
    if (isActive(cloud)) {
      this.#upload ??= this.#uploadLast(cloud); // who closes the window twice does not cut it off
      await this.#upload;
    }
    this.#close();
  }

  async #uploadLast(cloud: CloudSync): Promise<void> {
    send(this.#program, 'cloud:exiting', true);
    this.#fallback = setTimeout(() => this.#close(), EXIT_LIMIT);
    await cloud.exitSync(EXIT_SYNC_MS).catch(() => {});
  }

  #close(): void {
    clearTimeout(this.#fallback);
    void this.#window.close();
  }
}
