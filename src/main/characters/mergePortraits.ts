import { join } from 'node:path';
import { slugFor } from '../../shared/characters/entry.ts';
import { parsePortrait, portraitName } from '../../shared/characters/portraits.ts';
import { namesIn, readWhole, reasonOf } from '../disk.ts';
import { keepPictureCopy } from '../library/copies/index.ts';
import { writeFileTracked } from '../library/trackedWrites.ts';
import { LibraryError } from '../libraryError.ts';
import { sha1 } from '../sha1.ts';
import type { SetEntry } from './casts.ts';
import { charactersDir } from './core/entryFiles.ts';
import type { Turn } from './core/reach.ts';
import type { ResolvedSet } from './core/scopes.ts';
import { removeOldPortraits, slotFiles } from './portraits.ts';

/** Copies the portraits of a book's people into the series, each to its place. */
export class PortraitMover {
  readonly #turn: Turn;
  readonly #book: ResolvedSet;
  readonly #series: ResolvedSet;
  /** The places that got a picture in this merge. */
  readonly #filled = new Set<string>();
  /** The book's pictures that the series has, by name, each as it was when it was read. */
  readonly #copied = new Map<string, string>();

  constructor(turn: Turn, book: ResolvedSet, series: ResolvedSet) {
    this.#turn = turn;
    this.#book = book;
    this.#series = series;
  }

  async copy(person: SetEntry, seriesPersonId: string): Promise<void> {
    try {
      const pictures = (await namesIn(charactersDir(this.#book.dir)))
        .map((name) => ({ name, portrait: parsePortrait(name) }))
        .filter(({ portrait }) => portrait?.id === person.id)
        .sort((a, b) => Number(a.portrait!.book === null) - Number(b.portrait!.book === null));
      for (const { name, portrait } of pictures) await this.#place(name, portrait!.book, portrait!.ext, seriesPersonId);
    } catch (error) {
      throw new LibraryError(
        'IO',
        `${person.name}'s portrait could not be copied into the series (${reasonOf(error)}), so the book did not join it. It still has all its files.`,
      );
    }
  }

  /** Whether a picture of the book is in the series as it is now. */
  async hasCopied(name: string): Promise<boolean> {
    const known = this.#copied.get(name);
    return known !== undefined && sha1(await readWhole(join(charactersDir(this.#book.dir), name))) === known;
  }

  async #place(name: string, ownBook: string | null, ext: string, id: string): Promise<void> {
    const from = join(charactersDir(this.#book.dir), name);
    const dir = charactersDir(this.#series.dir);
    const picture = await readWhole(from);
    this.#copied.set(name, sha1(picture)); // a failure from here on ends the merge
    const holdsIt = async (file: string) => picture.equals(await readWhole(join(dir, file)));
    const there = await namesIn(dir);
    const main = slotFiles(there, id, null);
    if (ownBook === null && (await anyOf(main, holdsIt))) return; // an earlier merge that stopped has copied it
    const slug = ownBook?.toLowerCase() ?? (main.length ? slugFor(this.#book.name) : null);
    const newName = portraitName(id, slug, ext);
    const place = portraitName(id, slug, '').toLowerCase();
    if (this.#filled.has(place)) return keepPictureCopy(dir, from, newName);
    this.#filled.add(place);
    const slot = slotFiles(there, id, slug);
    if (await anyOf(slot, holdsIt)) return;
    for (const old of slot) await keepPictureCopy(dir, join(dir, old));
    await writeFileTracked(this.#turn.shelf, join(dir, newName), picture);
    await removeOldPortraits(dir, slot, newName);
  }
}

const anyOf = async <T>(items: T[], test: (item: T) => Promise<boolean>): Promise<boolean> =>
  (await Promise.all(items.map(test))).includes(true);
