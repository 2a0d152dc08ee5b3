import type { ShellWindow } from '../../shell/index.ts';
import { EXIT_SYNC_MS, isActive } from '../cloud/cloudSync.ts';
import { type Program, send } from './program.ts';
import { settingOf } from './window.ts';

/** How long the page may take to save, and cloud sync to upload, before the window closes all the same. */
const FLUSH_LIMIT = 4000;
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
  #hasSynced = false;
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

  #ask(): void {
    this.#program.settings.window = settingOf(this.#window.place);
    if (this.#mayClose) this.#close();
    else {
      send(this.#program, 'app:flush');
      this.#closeAfter(FLUSH_LIMIT);
    }
  }

  async #finish(): Promise<void> {
    clearTimeout(this.#fallback);
    const { cloud } = this.#program;
    if (isActive(cloud) && !this.#hasSynced) {
      this.#hasSynced = true;
      send(this.#program, 'cloud:exiting', true);
      this.#closeAfter(EXIT_LIMIT);
      await cloud.exitSync(EXIT_SYNC_MS).catch(() => {});
    }
    this.#close();
  }

  #closeAfter(time: number): void {
    clearTimeout(this.#fallback);
    this.#fallback = setTimeout(() => this.#close(), time);
  }

  #close(): void {
    clearTimeout(this.#fallback);
    void this.#window.close();
  }
}
