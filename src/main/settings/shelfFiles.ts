import { same } from '../../shared/book/merge/index.ts';
import type { Settings } from '../../shared/settings/types.ts';
import type { Protection } from '../../shell/index.ts';
import { keepCloudSettings, ownCloudSettings } from '../cloud/ownSettings.ts';
import { isMissing, readWhole } from '../disk.ts';
import { keepBroken } from './computer.ts';
import { parseSettings } from './file/index.ts';
import { type KeyGuard, keyHolders, keysOnlyInMemory, plainKeys } from './keys.ts';
import { laidOver } from './laidOver.ts';
import { pathKey, settingsPath } from './paths.ts';
import { shelfPart } from './record.ts';
import { writeShelfSettings } from './shelfWriting.ts';

/** What a bookshelf's settings may have at most, in bytes. Those of years have a thousandth of it. */
const LARGEST = 8 * 1024 * 1024;

/** What is known of a bookshelf's file. */
interface Known {
  guard: KeyGuard;
  /** The settings as they were read or saved here last; none where there was no whole file to read. */
  before?: Settings;
  /** API keys that no file may hold, for the next time that the bookshelf is opened in this run. */
  unsavedKeys?: ReadonlyMap<string, string>;
}

/** The `settings.xml` beside each bookshelf, through one run of the program. */
export class ShelfFiles {
  readonly #protection: Protection | undefined;
  /** By the `pathKey` of the bookshelf. */
  readonly #known = new Map<string, Known>();

  constructor(protection: Protection | undefined) {
    this.#protection = protection;
  }

  #of(shelf: string): Known {
    return this.#known.get(pathKey(shelf)) ?? { guard: this.#newGuard() };
  }

  #newGuard = (): KeyGuard => ({ protection: this.#protection, plainInFile: new Map() });

  /** The API keys that last only as long as the program runs, since nothing here can protect them. */
  unsavedKeys(settings: Settings): ReadonlyMap<string, string> {
    return keysOnlyInMemory(settings, this.#of(settings.libraryPath).guard);
  }

  /** Fails for a file that is missing, damaged or out of reach. */
  async read(shelf: string): Promise<Settings> {
    const { unsavedKeys } = this.#of(shelf);
    const guard = this.#newGuard();
    this.#known.set(pathKey(shelf), { guard, unsavedKeys });
    const settings = await this.#parse(shelf, guard);
    settings.cloud = await ownCloudSettings(shelf, settings.cloud);
    this.#known.set(pathKey(shelf), { guard, unsavedKeys, before: structuredClone(shelfPart(settings)) });
    return settings;
  }

  async #parse(shelf: string, guard: KeyGuard): Promise<Settings> {
    return parseSettings(await readWhole(settingsPath(shelf), 'utf8', LARGEST), guard);
  }

  /** Gives settings the API keys that were entered for their bookshelf in this run and are in no file. */
  addUnsavedKeys(settings: Settings): void {
    const { unsavedKeys } = this.#of(settings.libraryPath);
    for (const { name, holder } of keyHolders(settings)) holder.apiKey = unsavedKeys?.get(name) ?? holder.apiKey;
  }

  /**
   * Puts into a bookshelf's file, as it stands by now, what was changed here since the last save: another computer may have
   * saved there, or the writer has copied the settings of an old one over it.
   */
  async save(shelf: string, record: Settings): Promise<void> {
    const settings = shelfPart(record);
    const known = this.#of(shelf);
    const unsavedKeys = keysOnlyInMemory(settings, known.guard);
    this.#known.set(pathKey(shelf), { ...known, unsavedKeys });
    const { before } = known;
    const found = before && (await this.#findForSave(shelf, !same(settings, before)));
    if (found === 'damaged') return;
    const guard = found?.guard ?? known.guard;
    const wanted = before && found ? laidOver(found.settings, before, settings) : settings;
    await writeShelfSettings(shelf, wanted, guard);
    // Sync that is off since the file could not be read was not turned off by the writer.
    if (settings.cloud.enabled || (before && !same(settings.cloud, before.cloud)))
      await keepCloudSettings(shelf, settings.cloud);
    this.#known.set(pathKey(shelf), {
      guard: { ...guard, plainInFile: plainKeys(wanted, guard) },
      unsavedKeys,
      before: structuredClone(settings),
    });
  }

  /** The file as a save finds it. One that was damaged since it was read is kept beside itself where there are `changes`. */
  async #findForSave(
    shelf: string,
    hasChanges: boolean,
  ): Promise<{ settings: Settings; guard: KeyGuard } | 'damaged' | undefined> {
    const guard = this.#newGuard();
    try {
      return { settings: await this.#parse(shelf, guard), guard };
    } catch (error) {
      if (isMissing(error)) return undefined;
      if (!hasChanges) return 'damaged';
      await keepBroken(settingsPath(shelf));
      return undefined;
    }
  }
}
