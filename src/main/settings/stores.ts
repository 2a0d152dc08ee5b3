import { resolve } from 'node:path';
import { APP_NAME } from '../../shared/brand.ts';
import { takingTurns } from '../../shared/inTurn.ts';
import { offlineMode } from '../../shared/offline.ts';
import type { Settings } from '../../shared/settings/types.ts';
import { isOnKnownServer, type Protection } from '../../shell/index.ts';
import { sentenceOf } from '../fileRefusal.ts';
import { isBegun, isShelfThere } from '../library/shelfFolder.ts';
import { LibraryError, messageOf } from '../libraryError.ts';
import { hasKeysElsewhere } from './keys.ts';
import { carryKeys, oldSettingsFile } from './migrate.ts';
import { defaultBookshelf, pathKey, samePath } from './paths.ts';
import { defaultSettings } from './record.ts';
import { ShelfFiles } from './shelfFiles.ts';
import { explainFailure, type ShelfReading } from './shelfReading.ts';
import { ThisComputer } from './thisComputer.ts';

export type SaveResult =
  | { shelf: true; error?: undefined; held?: undefined }
  /** This computer's part is saved, the bookshelf's is not; held when nothing is saved in this run. */
  | { shelf: false; error: string; held?: true };

interface LoadedSettings {
  settings: Settings;
  warning: string | null;
}

const joined = (warnings: (string | undefined | false | null)[]) => warnings.filter(Boolean).join('\n\n') || null;

const KEYS_ELSEWHERE =
  "Some AI keys in this bookshelf's settings were saved on another computer or Windows account, so they can't be used here (they are encrypted for that account). Enter them in Settings → AI providers or AI detectors; the other computer keeps its own.";

/**
 * The two places that settings live in, through one run of the program: `computer.json` for this computer, and
 * `settings.xml` beside the open bookshelf. What cannot be read is never written over with defaults.
 */
export class SettingsStores {
  readonly #protection: Protection | undefined;
  readonly #computer: ThisComputer;
  readonly #files: ShelfFiles;
  /** Bookshelves whose settings could not be read in this run, by their `pathKey`. */
  #unreadable = new Set<string>();
  /** Records that another one has taken the place of. Saved late, they would put their values over the bookshelf's own. */
  readonly #replaced = new WeakSet<Settings>();
  readonly #inTurn = takingTurns();

  constructor(protection: Protection | undefined) {
    this.#protection = protection;
    this.#computer = new ThisComputer(protection);
    this.#files = new ShelfFiles(protection);
  }

  /** Whether API keys can be protected on disk. */
  get hasProtection(): boolean {
    return this.#protection !== undefined;
  }

  /** Seals a secret for this account, as base64; null where nothing here can. */
  protect(text: string): string | null {
    try {
      return this.#protection?.protect(text).toString('base64') ?? null;
    } catch {
      return null;
    }
  }

  /** Opens such a secret. Empty for one that was sealed elsewhere. */
  unprotect(sealed: string): string {
    try {
      return (sealed && this.#protection?.open(Buffer.from(sealed, 'base64'))) || '';
    } catch {
      return '';
    }
  }

  /** The bookshelf that opens at the next start. */
  get bookshelf(): string {
    return this.#computer.bookshelf;
  }

  get recent(): readonly string[] {
    return this.#computer.recent;
  }

  /** Nothing is written any more until the next start. */
  holdSettings(): void {
    this.#computer.hold();
  }

  /** Complete when every save asked for so far has ended, well or not. */
  settingsSaved(): Promise<void> {
    return this.#inTurn(async () => {});
  }

  /** The names of API keys that last only as long as the program runs, since nothing here can protect them. */
  unsavedKeys(settings: Settings): string[] {
    return [...this.#files.unsavedKeys(settings.libraryPath).keys()];
  }

  /** Saves a record as it is when its turn comes. Fails only when `computer.json` cannot be written. */
  saveSettings(settings: Settings): Promise<SaveResult> {
    return this.#inTurn(() => this.#save(settings));
  }

  async #save(settings: Settings, isTrial = false): Promise<SaveResult> {
    if (this.#replaced.has(settings)) return { shelf: false, error: 'the bookshelf has just come back' };
    if (this.#computer.isHeld)
      return { shelf: false, held: true, error: `the settings could not be read when ${APP_NAME} started` };
    const shelf = resolve(settings.libraryPath || this.#computer.bookshelf || defaultBookshelf());
    // A bookshelf that was left meanwhile still gets its settings, but decides nothing about this computer.
    if (samePath(shelf, this.#computer.bookshelf || shelf)) await this.#computer.save(shelf, settings);
    if (this.#unreadable.has(pathKey(shelf)) || !(await isShelfThere(shelf)))
      return { shelf: false, error: 'the bookshelf cannot be reached right now' };
    if (!(await isBegun(shelf))) return { shelf: false, error: 'nothing could be written into its folder' };
    try {
      await this.#files.save(shelf, settings, isTrial);
      return { shelf: true };
    } catch (error) {
      console.error('[settings] not saved with the bookshelf:', messageOf(error));
      return { shelf: false, error: sentenceOf(error) };
    }
  }

  /**
   * The settings of the bookshelf that was open last, with what the writer should know about them. Of one that cannot be
   * reached the bookshelf's own screen tells.
   */
  async loadSettings(): Promise<LoadedSettings> {
    const { warnings, isLocked } = await this.#computer.start();
    if (isLocked) return { settings: defaultSettings(), warning: joined(warnings) };
    const loaded = await this.#loadOpen(this.#computer.bookshelf);
    return { ...loaded, warning: joined([...warnings, loaded.warning]) };
  }

  /** The open bookshelf's own settings, once it can be reached again. */
  async reloadSettings(inPlaceOf: Settings): Promise<LoadedSettings> {
    this.#replaced.add(inPlaceOf);
    try {
      return await this.#loadOpen(this.#computer.bookshelf);
    } catch (error) {
      this.#replaced.delete(inPlaceOf);
      throw error;
    }
  }

  async #loadOpen(shelf: string): Promise<LoadedSettings> {
    const move = await this.#computer.finishMove(shelf);
    if (move.isDone) await this.#computer.write();
    const read = await this.readShelf(shelf);
    const isWritable = read.writable && !move.hold;
    if (isWritable) this.#unreadable.delete(pathKey(shelf));
    else this.#unreadable.add(pathKey(shelf));
    const warnings = [move.warning, read.warning];
    if (move.carry && isWritable) carryKeys(read.settings, move.carry);
    if (isWritable && (read.created || move.carry)) {
      const saved = await this.saveSettings(read.settings);
      if (!saved.shelf && !saved.held)
        warnings.push(
          `${APP_NAME} cannot save settings next to the bookshelf ${shelf} (${saved.error}). Open a bookshelf in a folder you can write to with Change… on the bookshelf.`,
        );
    }
    return { settings: read.settings, warning: joined(warnings) };
  }

  /** A bookshelf's settings with this computer's laid over them. */
  async readShelf(shelf: string): Promise<ShelfReading> {
    const found: Omit<ShelfReading, 'keysElsewhere'> = { settings: defaultSettings(), created: false, writable: true };
    const wasThere = await isShelfThere(shelf);
    try {
      found.settings = await this.#files.read(shelf);
    } catch (error) {
      Object.assign(found, await explainFailure(shelf, error));
    }
    // Asked before and after, or a drive that comes back just now would get default settings for its own.
    if (!wasThere || !(await isShelfThere(shelf)))
      Object.assign(found, { created: false, writable: false, reason: 'unreachable', warning: undefined });
    const { settings } = found;
    const own = this.#computer.choices;
    Object.assign(settings, own, { offlineMode: offlineMode(own.offlineMode), libraryPath: shelf });
    this.#files.addUnsavedKeys(settings);
    if (!isOnKnownServer(settings.lastExportDir, shelf)) settings.lastExportDir = '';
    return { ...found, keysElsewhere: hasKeysElsewhere(settings) };
  }

  /**
   * Makes another bookshelf the open one and reads its settings. `leaving` is the record in use. When it fails, the
   * bookshelf that was open stays so.
   */
  loadBookshelf(
    folder: string,
    leaving: Settings,
  ): Promise<Omit<ShelfReading, 'warning'> & { warning: string | null }> {
    return this.#inTurn(async () => {
      if (this.#computer.isHeld)
        throw new LibraryError(
          'NOT_SAVED',
          `${APP_NAME} could not read its settings when it started, so it opens no other bookshelf this session. Start ${APP_NAME} again, then try once more.`,
        );
      const shelf = resolve(folder);
      const wasUnreadable = new Set(this.#unreadable);
      const goBack = await this.#computer.open(shelf, leaving);
      try {
        return await this.#loadOther(shelf);
      } catch (error) {
        this.#unreadable = wasUnreadable;
        await goBack();
        throw error instanceof LibraryError ? error : new LibraryError('NOT_SAVED', messageOf(error));
      }
    });
  }

  async #loadOther(shelf: string) {
    const fail = (message: string): never => {
      throw new LibraryError('NOT_SAVED', message);
    };
    const move = await this.#computer.finishMove(shelf);
    const read = await this.readShelf(shelf);
    if (move.hold)
      fail(
        `Your settings from an older version (${oldSettingsFile()}) could not be read right now, so that bookshelf was not opened (they move next to it when it opens). Try again in a moment.`,
      );
    if (read.reason === 'unreachable')
      fail('That bookshelf cannot be reached right now (is its drive or network folder connected?).');
    if (!read.writable)
      fail(`The settings of that bookshelf could not be read right now (${read.error}). Try again in a moment.`);
    if (move.carry) carryKeys(read.settings, move.carry);
    this.#unreadable.delete(pathKey(shelf));
    const saved = await this.#save(read.settings, true);
    if (!saved.shelf)
      fail(
        `${APP_NAME} cannot save settings next to that bookshelf (${saved.error}). Choose a folder you can write to.`,
      );
    return { ...read, warning: joined([move.warning, read.warning, read.keysElsewhere && KEYS_ELSEWHERE]) };
  }
}
