import { readdir, readFile } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';

/** Nobody writes a word twice, so each tells by itself where it went. */
const WORD = /(?:mine|theirs)\d+x/g;
type Side = 'mine' | 'theirs';

export const wordsIn = (text: string): Set<string> => new Set(text.match(WORD));

/**
 * Whether pages turned in the middle of a word, as when another program takes the chapter away: its two or three pieces
 * stand on different ones, each for itself.
 */
function isTorn(word: string, text: string): boolean {
  const stands = (piece: string) => new RegExp(`(?<![a-wyz0-9])${piece}(?![a-z0-9])`).test(text);
  const ends = (piece: string) => new RegExp(`(?<![a-wyz0-9])${piece}`).test(text);
  const cuts = Array.from(word, (_, at) => at).slice(1);
  return cuts.some(
    (first) =>
      stands(word.slice(0, first)) &&
      (ends(word.slice(first)) ||
        cuts.some((second) => second > first + 1 && stands(word.slice(first, second)) && ends(word.slice(second)))),
  );
}

/** Where texts lie that are in no book: copies, the recycle bin, and edits that no book could take. */
const COPIES = /(?:^|\/)(?:\.versions|trash|Unsaved edits)\//;
/** Copies that nobody is told of unless a notice names them. */
const NEVER_SAVED = /--(?:unsaved|not-saved)(?:-\d+)?\.md$|\/Unsaved edits\//;
const NO_TEXTS = /^(?:\.git|browser|cache)$/;

/** Every text below a folder, by its path. */
async function textsIn(folder: string): Promise<Map<string, string>> {
  const texts = new Map<string, string>();
  const look = async (dir: string): Promise<void> => {
    const entries = await readdir(dir, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      const path = join(dir, entry.name);
      if (entry.isDirectory() && !NO_TEXTS.test(entry.name)) await look(path);
      else if (entry.isFile()) texts.set(relative(folder, path), await readFile(path, 'utf8').catch(() => ''));
    }
  };
  await look(folder);
  return texts;
}

/** What the writer and other programs have written, and what of it has to be somewhere. */
export class Words {
  readonly #documents: string;
  #made = 0;
  #torn = 0;
  readonly #due = { mine: new Set<string>(), theirs: new Set<string>() };
  readonly #seenInCopies = new Set<string>();
  /** Once a word was saved, nobody has to be told of its copies. */
  readonly #seenInBook = new Set<string>();
  /** Where each was when all files were looked at last, for whoever has to find out what happened to it. */
  readonly #lastSeen = new Map<string, string>();
  /** The names of the copies that the writer was told of. */
  readonly #told = new Set<string>();
  /** What was typed for pages that did not come. */
  #heard = '';
  readonly #leftInCopies = new Set<string>();

  constructor(documents: string) {
    this.#documents = documents;
  }

  make(side: Side): string {
    return `${side}${++this.#made}x`;
  }

  /** These words were written: from now on they have to be somewhere. */
  written(words: Iterable<string>): void {
    for (const word of words) this.#due[word.startsWith('mine') ? 'mine' : 'theirs'].add(word);
  }

  /** Whoever wrote on that side took out what is in the first text and not in the second. */
  takenOut(side: Side, before: Set<string>, after: Set<string>): void {
    for (const word of before) if (!after.has(word)) this.#due[side].delete(word);
  }

  /** The writer would rather lose what only the window has, or a copy that the program could not tell of later. */
  async givenUp(): Promise<void> {
    const texts = [...(await textsIn(this.#documents))].filter(([path]) => this.#isTold(path));
    this.takenOut('mine', this.#due.mine, wordsIn(texts.join()));
    this.takenOut('theirs', this.#due.theirs, wordsIn(texts.join()));
  }

  /** The disk was full as the program ended: of what only a chapter's file has, it could make no copy. */
  async endedWithoutRoom(): Promise<void> {
    const texts = [...(await textsIn(this.#documents))];
    const inCopies = wordsIn(texts.map(([path, text]) => (COPIES.test(path) ? text : '')).join());
    for (const word of wordsIn(texts.join())) if (!inCopies.has(word)) this.#due.mine.delete(word);
  }

  /** The writer was told that these go to a copy, and agreed. */
  leftInCopy(words: Set<string>): void {
    for (const word of words) this.#leftInCopies.add(word);
  }

  heard(notice: string): void {
    if (notice.startsWith('What you typed')) this.#heard += `${notice}\n`;
    for (const [path] of notice.matchAll(/[^/\\]+\.md/g)) this.#told.add(path);
  }

  /** Copies of other programs' texts make room for later ones, so they are looked at now and then. */
  async look(): Promise<void> {
    const time = new Date().toISOString().slice(11, 23);
    const seen = new Map<string, string[]>();
    for (const [path, text] of await textsIn(this.#documents))
      for (const word of wordsIn(text)) {
        seen.set(word, [...(seen.get(word) ?? []), path]);
        (COPIES.test(path) ? this.#seenInCopies : this.#seenInBook).add(word);
      }
    for (const [word, paths] of seen) this.#lastSeen.set(word, `${time} in ${paths.join(', ')}`);
  }

  #isKnown(word: string): boolean {
    return this.#seenInBook.has(word) || this.#leftInCopies.has(word);
  }

  #isTold(path: string): boolean {
    return !NEVER_SAVED.test(path) || this.#told.has(basename(path));
  }

  /** What is wrong at the end, in words. */
  async faults(): Promise<string[]> {
    const texts = await textsIn(this.#documents);
    const places = new Map<string, string[]>();
    for (const [path, text] of texts)
      for (const word of wordsIn(text)) places.set(word, [...(places.get(word) ?? []), path]);
    const written = [...texts].filter(([path]) => path.endsWith('.md')).map(([, text]) => text);
    const pages = [...written, this.#heard].join('\n');
    const faults: string[] = [];
    for (const word of this.#due.mine) {
      const found = places.get(word) ?? [];
      if (!found.length && isTorn(word, pages)) this.#torn++;
      else if (!found.length) faults.push(`${word} is nowhere, last seen ${this.#lastSeen.get(word)}`);
      else if (!this.#isKnown(word) && !found.some((path) => this.#isTold(path)))
        faults.push(`${word} is only in ${found.join(', ')}, of which nobody was told`);
    }
    for (const word of this.#due.theirs)
      if (!places.has(word) && !this.#seenInCopies.has(word))
        faults.push(`${word} was replaced without a copy, last seen ${this.#lastSeen.get(word)}`);
    return faults;
  }

  count(): string {
    const { mine, theirs } = this.#due;
    return `${this.#made} words, ${mine.size} of the writer's and ${theirs.size} of other programs to be found (${this.#torn} torn)`;
  }
}
