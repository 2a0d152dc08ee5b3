import assert from 'node:assert/strict';
import { readdir, readFile, rename, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import { Library } from '../../../src/main/library/index.ts';
import { codeOf } from '../../../src/main/libraryError.ts';
import { Chance } from '../../e2e/evening/chance.ts';
import { person } from '../characters/cast.ts';
import { bookshelf } from './shelf.ts';

const DAY = 86_400_000;
/** What the writer has saved can be found for so many days after it went. */
const KEPT_DAYS = 30;
/** Small corrections need not be kept one by one, so a paragraph is there when this much of it is. */
const MOST = 3 / 4;
const BOOK = { kind: 'book', id: 'b1' } as const;

interface Place {
  /** Below the bookshelf, as another program finds it. */
  file(): Promise<string>;
  read(library: Library): Promise<string>;
  write(library: Library, text: string, options: { base: string; overwrite?: boolean }): Promise<unknown>;
  remove(library: Library): Promise<unknown>;
}

const chapter = (id: string, at: (path: string) => string): Place => ({
  async file() {
    const { body } = JSON.parse(await readFile(at('Tide/book.json'), 'utf8'));
    return `Tide/${body.find((entry: { id: string }) => entry.id === id).file}`;
  },
  read: async (library) => (await library.readChapter('b1', id)).md,
  write: (library, text, options) => library.writeChapter('b1', id, text, options),
  remove: (library) => library.structureOp('b1', { type: 'remove', id }),
});

const entry = (id: string): Place => ({
  file: async () => `Tide/characters/${id}.md`,
  read: async (library) => (await library.characters.readCharacter(BOOK, id)).text,
  write: (library, text, options) => library.characters.writeCharacter(BOOK, id, text, options),
  remove: (library) => library.characters.deleteCharacter(BOOK, id),
});

const notes: Place = {
  file: async () => 'Tide/notes/rulings.md',
  read: async (library) => (await library.characters.readNotes(BOOK, 'rulings')) ?? '',
  write: (library, text, options) => library.characters.writeNotes(BOOK, 'rulings', text, options),
  remove: async () => {},
};

/** A writer's book over weeks, and what they have had in it. No word is written twice, so each tells where it is from. */
class Month {
  readonly #chance: Chance;
  readonly #withAgent: boolean;
  readonly #root: string;
  readonly #bin: string;
  #library: Library;
  readonly #places: Place[];
  #words = 0;
  #day = 0;
  /** Paragraphs that the writer has saved, with the day on which they went from their file. */
  readonly #saved = new Map<string, number | undefined>();
  /** What an agent has read, and may write back. */
  #read: { place: Place; text: string }[] = [];

  constructor(seed: number, library: Library, root: string, bin: string) {
    this.#chance = new Chance(seed);
    this.#withAgent = seed % 2 === 0;
    this.#library = library;
    this.#root = root;
    this.#bin = bin;
    const at = (path: string) => join(root, path);
    this.#places = [chapter('c1', at), chapter('c2', at), chapter('c3', at), entry('ann'), entry('ben'), notes];
  }

  paragraph(): string {
    const length = 20 + this.#chance.below(30);
    return Array.from({ length }, () => `w${++this.#words}`).join(' ');
  }

  paragraphs = (count: number): string => Array.from({ length: count }, () => this.paragraph()).join('\n\n');

  async day(): Promise<void> {
    for (let deeds = 1 + this.#chance.below(8); deeds > 0; deeds--) {
      if (this.#withAgent && this.#chance.of(0.3)) await this.#agent();
      else if (this.#chance.of(0.04)) await this.#replaceAll();
      else await this.#write(this.#chance.oneOf(this.#places));
      if (this.#chance.of(0.6)) await this.#leave();
    }
    await this.#leave();
    await this.#look();
    if (this.#chance.of(0.2)) this.#library = new Library(this.#library.host);
    await makeOlder(this.#root);
    this.#day++;
  }

  /** The writer opens a file, changes it, and it is saved. */
  async #write(place: Place, change = this.#change.bind(this)): Promise<void> {
    const base = await place.read(this.#library);
    if (this.#places.length > 3 && this.#chance.of(0.01)) {
      this.#places.splice(this.#places.indexOf(place), 1);
      await this.#leave();
      await place.remove(this.#library);
      return;
    }
    if (this.#withAgent && this.#chance.of(0.1)) await this.#agent(); // at the same moment
    const text = change(base);
    try {
      await place.write(this.#library, text, { base });
    } catch (error) {
      assert.equal(codeOf(error), 'CHANGED_ON_DISK');
      await place.write(this.#library, text, { base, overwrite: true });
    }
    for (const paragraph of text.trimEnd().split('\n\n'))
      if (/^w\d/.test(paragraph)) this.#saved.set(paragraph, undefined);
  }

  #replaceAll = async () => {
    const digit = this.#chance.below(10);
    const replace = (text: string) =>
      text.replaceAll(new RegExp(`\\bw\\d*${digit}\\b`, 'g'), () => `w${++this.#words}`);
    for (const place of this.#places) await this.#write(place, replace);
  };

  #change(text: string): string {
    const parts = text.trimEnd().split('\n\n');
    const own = parts.filter((part) => /^w\d/.test(part));
    const others = parts.filter((part) => !own.includes(part));
    const at = this.#chance.below(own.length + 1);
    const deed = this.#chance.below(20);
    const correct = (part: string) => part.replace(/w\d+$/, () => `w${++this.#words}`);
    if (deed === 0)
      own.length = 0; // all is selected, and a key pressed
    else if (deed < 3) own.splice(at, 1 + this.#chance.below(5));
    else if (deed < 6) own.splice(at, 1, this.paragraph());
    else if (deed < 10) own.splice(at, 1, ...own.slice(at, at + 1).map(correct));
    else own.splice(at, 0, this.paragraphs(1 + this.#chance.below(3)));
    return `${[...others, ...own].join('\n\n')}\n`;
  }

  /** An agent reads, or writes back what it made of a text that it read long before. */
  async #agent(): Promise<void> {
    const place = this.#chance.oneOf(this.#places);
    const known = this.#chance.oneOf([...this.#read, undefined]);
    if (known && this.#places.includes(known.place))
      await writeFile(
        join(this.#root, await known.place.file()),
        known.text.replace(/w\d+/, () => `w${++this.#words}`),
      );
    else this.#read = [...this.#read.slice(-5), { place, text: await place.read(this.#library) }];
  }

  #leave = () => this.#library.uncopied.keepAll();

  async #look(): Promise<void> {
    const files = [...(await textsBelow(this.#root)), ...(await textsBelow(this.#bin))];
    const live = placesOfWords(files.filter(({ path }) => !path.includes('.versions') && path.startsWith(this.#root)));
    const all = placesOfWords(files);
    for (const [paragraph, went = this.#day] of this.#saved) {
      if (went === this.#day && isInOneFile(paragraph, live, 1)) continue;
      if (this.#day - went >= KEPT_DAYS) this.#saved.delete(paragraph);
      else {
        this.#saved.set(paragraph, went);
        assert.ok(isInOneFile(paragraph, all, MOST), `Day ${this.#day}: of day ${went}, this is gone: ${paragraph}`);
      }
    }
  }
}

/** The files in which each word is. */
function placesOfWords(files: { text: string }[]): Map<string, number[]> {
  const places = new Map<string, number[]>();
  for (const [file, { text }] of files.entries())
    for (const word of new Set(text.match(/\bw\d+/g))) places.set(word, [...(places.get(word) ?? []), file]);
  return places;
}

/** Whether a file has this share of a paragraph. */
function isInOneFile(paragraph: string, places: Map<string, number[]>, share: number): boolean {
  const words = paragraph.split(' ');
  const counts = Map.groupBy(
    words.flatMap((word) => places.get(word) ?? []),
    (file) => file,
  );
  return [...counts.values()].some(({ length }) => length >= words.length * share);
}

async function textsBelow(folder: string): Promise<{ path: string; text: string }[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = entries.filter((found) => found.isFile()).map((found) => join(found.parentPath, found.name));
  return Promise.all(
    paths.filter((path) => path.endsWith('.md')).map(async (path) => ({ path, text: await readFile(path, 'utf8') })),
  );
}

/** A day passes: every file becomes a day older, and so does each time in a name. */
export async function makeOlder(root: string, days = 1): Promise<void> {
  for (const found of await readdir(root, { recursive: true, withFileTypes: true })) {
    if (!found.isFile()) continue;
    const path = join(found.parentPath, found.name);
    const time = new Date((await stat(path)).mtimeMs - days * DAY);
    await utimes(path, time, time);
    const older = found.name.replace(/(?<=--)(\d{4})(\d\d)(\d\d)(?=-\d{6}-\d{3}Z--)/, (_, year, month, day) =>
      new Date(Date.UTC(year, month - 1, day - days)).toISOString().slice(0, 10).replaceAll('-', ''),
    );
    if (older !== found.name) await rename(path, join(found.parentPath, older));
  }
}

/** Plays weeks that their seed repeats; fails at the first paragraph that is nowhere. */
export async function playMonth(t: TestContext, seed: number, days: number): Promise<void> {
  const { library, root, bin, put } = await bookshelf(t);
  const month = new Month(seed, library, root, bin);
  const ids = ['c1', 'c2', 'c3'];
  await put({
    'Tide/notes/rulings.md': '',
    'Tide/book.json': {
      id: 'b1',
      title: 'Tide',
      body: ids.map((id) => ({ type: 'chapter', id, title: id, file: `chapters/${id}.md` })),
    },
    ...Object.fromEntries(ids.map((id) => [`Tide/chapters/${id}.md`, `${month.paragraphs(12)}\n`])),
    ...Object.fromEntries(
      ['ann', 'ben'].map((id) => [`Tide/characters/${id}.md`, `${person(id, id)}\n${month.paragraphs(3)}\n`]),
    ),
  });
  for (let day = 0; day < days; day++) await month.day();
}
