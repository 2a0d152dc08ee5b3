import { isAbsolute, resolve } from 'node:path';
import { APP_NAME } from '../../shared/brand.ts';
import type { ComputerChoices, Settings } from '../../shared/settings/types.ts';
import type { Protection } from '../../shell/index.ts';
import { moveSyncState } from '../cloud/stateDir.ts';
import { exists } from '../disk.ts';
import { isBegun, isLeftBehind, isShelfThere, noteBegun, noteOpened } from '../library/shelfFolder.ts';
import { messageOf } from '../libraryError.ts';
import { type ComputerSettings, noComputer, readComputer, writeComputerFile } from './computer.ts';
import { choicesFrom } from './computerChoices.ts';
import { finishMigration, type Migration, oldSettingsFile, readOldSettings } from './migrate.ts';
import { defaultBookshelf, samePath, settingsPath } from './paths.ts';
import { computerPart, defaultSettings } from './record.ts';

/** How many bookshelves that were opened before are remembered. */
const RECENT_SHELVES = 10;

/** Whether there ever was a bookshelf at a place: something is in its folder, or its settings are beside it. */
const hasLeftTraces = async (shelf: string) => (await isBegun(shelf)) || (await exists(settingsPath(shelf)));

/** What came of a start. */
interface Start {
  warnings: (string | undefined)[];
  /** The settings of an older version cannot be read now, so that nobody knows which ones to use. */
  isLocked?: boolean;
}

/**
 * What `computer.json` holds, through one run of the program: which bookshelf is open on this computer, and the choices that
 * stay with it.
 */
export class ThisComputer {
  readonly #protection: Protection | undefined;
  #record: ComputerSettings = noComputer();
  #isHeld = false;

  constructor(protection: Protection | undefined) {
    this.#protection = protection;
  }

  /** The bookshelf that opens at the next start. */
  get bookshelf(): string {
    return this.#record.bookshelf;
  }

  get recent(): readonly string[] {
    return this.#record.recent;
  }

  get choices(): ComputerChoices {
    return choicesFrom(this.#record.settings);
  }

  /** Whether nothing is written any more until the next start. */
  get isHeld(): boolean {
    return this.#isHeld;
  }

  hold(): void {
    this.#isHeld = true;
  }

  async write(): Promise<void> {
    if (!this.#isHeld) await writeComputerFile(this.#record);
  }

  /** Saves what the settings of the open bookshelf have for this computer. */
  async save(shelf: string, settings: Settings): Promise<void> {
    this.#record = { ...this.#record, version: 1, bookshelf: shelf, settings: computerPart(settings) };
    await this.write();
  }

  /** Finds the bookshelf that is open, and begins one at the first start. */
  async start(): Promise<Start> {
    const { data, warning, isLocked } = await readComputer();
    const warnings = [warning];
    if (isLocked) this.hold();
    if (data) this.#record = data;
    if (!data || (await this.#wasNeverBegun())) {
      const first = await this.#startFirst();
      warnings.push(first.warning);
      if (first.isLocked) return { warnings, isLocked: true };
    }
    await this.#findOpen();
    if (!this.#record.pending) noteBegun(this.#record.bookshelf);
    return { warnings };
  }

  /** Makes another bookshelf the open one, and leaves that to be saved; what it answers takes it back. */
  async open(shelf: string, leaving: Settings): Promise<() => Promise<void>> {
    const before = this.#record;
    if (samePath(shelf, defaultBookshelf())) await this.#hasMoved(before.bookshelf); // the writer may have looked for it
    noteOpened(shelf);
    const recent = [before.bookshelf, ...before.recent].filter(
      (path, at, all) => path && !samePath(path, shelf) && all.findIndex((other) => samePath(other, path)) === at,
    );
    this.#record = {
      ...before,
      bookshelf: shelf,
      recent: recent.slice(0, RECENT_SHELVES),
      inDocuments: samePath(shelf, defaultBookshelf()),
      settings: computerPart(leaving),
    };
    return async () => {
      this.#record = before;
      await this.write().catch(() => {});
    };
  }

  /**
   * The open bookshelf. That of the documents folder counts as that one until the writer opens another: a move takes longer
   * than a start.
   */
  async #findOpen(): Promise<void> {
    const { bookshelf, inDocuments } = this.#record;
    const own = defaultBookshelf();
    const noted = isAbsolute(bookshelf) ? resolve(bookshelf) : own;
    const hasMoved = await this.#hasMoved(noted);
    const shelf = hasMoved ? own : noted;
    this.#record.bookshelf = shelf;
    if (hasMoved || (!inDocuments && samePath(shelf, own))) {
      this.#record.inDocuments = true;
      await this.write();
    }
  }

  /**
   * Whether the documents folder's bookshelf has gone with that where it was moved, as to OneDrive, which can leave a folder
   * without books behind. What is known of its sync goes along.
   */
  async #hasMoved(from: string): Promise<boolean> {
    const own = defaultBookshelf();
    if (!this.#record.inDocuments || samePath(from, own) || !(await isLeftBehind(from))) return false;
    if (!(await isBegun(own)) || !(await exists(settingsPath(own)))) return false;
    await moveSyncState(from, own).catch(() => {}); // there may be none
    return true;
  }

  /** Whether the first start could not make the bookshelf, as on a full disk. An older version's is not begun anew. */
  async #wasNeverBegun(): Promise<boolean> {
    const { pending, bookshelf, inDocuments } = this.#record;
    if (this.#isHeld || !pending || !samePath(pending, bookshelf)) return false;
    if (!inDocuments && !samePath(bookshelf, defaultBookshelf())) return false;
    if (await hasLeftTraces(bookshelf)) return false;
    return !(await readOldSettings(this.#protection)).settings?.libraryPath;
  }

  /** The first start on this computer, or after a version that had one settings file. */
  async #startFirst(): Promise<{ warning?: string; isLocked?: true }> {
    const { settings: old, locked } = await readOldSettings(this.#protection);
    const isKnown = old && isAbsolute(old.libraryPath);
    const bookshelf = isKnown ? resolve(old.libraryPath) : defaultBookshelf();
    if (locked) {
      this.hold();
      this.#record.bookshelf = bookshelf;
      const warning = `Your settings from an older version (${oldSettingsFile()}) could not be read right now (${locked}). ${APP_NAME} is using default settings and saves nothing until it starts again.`;
      return { warning, isLocked: true };
    }
    // What an older version or a run whose record is out of reach had opened is not begun anew. It is made before the
    // record that has the next start expect it.
    const warning = isKnown || this.#isHeld ? undefined : await this.#begin(bookshelf);
    const { recent, settings: chosen } = this.#record; // by a first start that could not make it
    const settings = { ...computerPart(old ?? defaultSettings()), ...chosen };
    this.#record = { version: 1, bookshelf, recent, settings, inDocuments: !isKnown, pending: bookshelf };
    await this.write();
    return { warning };
  }

  async #begin(shelf: string): Promise<string | undefined> {
    const { beginShelf } = await import('../agentGuide.ts'); // no other start needs it so early
    return beginShelf(shelf).then(
      () => undefined,
      (error) =>
        `The bookshelf folder "${shelf}" could not be made (${messageOf(error)}). Open another bookshelf with Change… on the bookshelf.`,
    );
  }

  /** Moves what an older version left, once the bookshelf it belongs to can be reached. */
  async finishMove(shelf: string): Promise<Migration> {
    const { pending } = this.#record;
    if (this.#isHeld || !pending || !samePath(pending, shelf)) return {};
    if (!(await isShelfThere(shelf))) return {};
    const move = await finishMigration(shelf, this.#protection);
    if (move.isDone && (await hasLeftTraces(shelf))) delete this.#record.pending;
    return move;
  }
}
