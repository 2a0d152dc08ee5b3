import assert from 'node:assert/strict';
import { AsyncLocalStorage } from 'node:async_hooks';
import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { TestContext } from 'node:test';
import { LibraryError } from '../../../src/main/libraryError.ts';
import { allChapters, allParts } from '../../../src/shared/book/structure/index.ts';
import { textOf } from '../../../src/shared/book/values.ts';
import type { CloudSettings } from '../../../src/shared/cloud/types.ts';
import { startGoogle } from '../../cloud/google.ts';
import { Chance } from '../../e2e/evening/chance.ts';
import { type Computer, computer, PASSWORD, together, using } from './computers.ts';

/**
 * One thing that happens on a computer. What it befalls is counted out with `pick` when its turn comes, so a story from
 * which steps were taken can still be played.
 */
export interface Step {
  deed: Deed;
  on: number;
  pick: number;
  /** Makes its words and titles like no others. */
  number: number;
}

export interface Story {
  /** Of the computers. */
  names: string[];
  steps: Step[];
}

/** How often each thing happens. */
const DEEDS = {
  sync: 20,
  'sync at once': 4,
  write: 20,
  rewrite: 3,
  add: 6,
  'add part': 1,
  retitle: 6,
  move: 6,
  unnumber: 2,
  remove: 4,
  'new book': 3,
  'rename book': 2,
  clone: 1,
  archive: 2,
  unarchive: 2,
  delete: 3,
  'take back': 3,
  'move out': 1,
  choose: 4,
  restart: 1,
  'turn off': 1,
  rest: 2,
  'back up': 5,
  'restore all': 2,
  'restore books': 2,
  'restore data': 2,
  'copy computer': 1,
};
export type Deed = keyof typeof DEEDS;

/** A story that its seed repeats. */
export function storyOf(seed: number, length: number, without: readonly Deed[] = []): Story {
  const chance = new Chance(seed);
  const deeds = (Object.keys(DEEDS) as Deed[]).flatMap((deed) => Array<Deed>(DEEDS[deed]).fill(deed));
  const names = ['desk', 'lap', 'train'].slice(0, 2 + chance.below(2));
  const steps = Array.from({ length }, (_, number) => ({
    deed: chance.oneOf(deeds),
    on: chance.below(names.length),
    pick: chance.below(1000),
    number,
  }));
  return { names, steps: steps.filter(({ deed }) => !without.includes(deed)) };
}

/** Book titles are few, so that two books meet under one. */
const TITLES = ['Tide', 'Ebb', 'Flow', 'Storm', 'Calm'];
/** No title that is made of a file's name looks like this. */
const titleOf = (number: number) => `What’s t${number}?`;
const IS_TITLE = /^What’s t\d+\?( \(from [^()]*\))*$/;
const wordsIn = (text: string): Set<string> => new Set(text.match(/\bw\d+\b/g));
const sentence = (number: number) => `This is w${number}.\n`;

const chapterAtFirst = (number: number) => ({
  type: 'chapter',
  id: `c${number}`,
  title: titleOf(number),
  file: `chapters/${number}.md`,
});
/** What there is at first: a book whose files have the names that other programs gave them. */
const FIRST = {
  'Tide/book.json': { id: 'b000000001', title: 'Tide', body: [1001, 1002, 1003].map(chapterAtFirst) },
  ...Object.fromEntries([1001, 1002, 1003].map((number) => [`Tide/chapters/${number}.md`, sentence(number)])),
};

/** Ids come from the step that makes them, so that a story is the same each time, also when it has lost some steps. */
const idsOf = new AsyncLocalStorage<Chance>();
const random = crypto.getRandomValues.bind(crypto);
crypto.getRandomValues = (array) => {
  const chance = idsOf.getStore();
  if (!chance || !(array instanceof Uint8Array)) return random(array);
  for (const at of array.keys()) array[at] = chance.below(256);
  return array;
};

/** Writers and their computers over months, and what they know of their own words. */
class Months {
  readonly computers: Computer[];
  /** Words that a writer has let go of, or that were on no other disk than one that is lost. */
  readonly #gone = new Set<string>();
  /** Words that the cloud has. */
  readonly #sent = new Set<string>();
  readonly #backups = new Map<Computer, { folder: string; cloud: CloudSettings }[]>();
  readonly #words = new Set(['w1001', 'w1002', 'w1003']);
  /** By book, the order of its chapters when all last had the same. */
  #order = new Map<string, string[]>();
  /** What has happened since then, and to which book. */
  #since: { deed: Deed; id?: string }[] = [];
  readonly #deleted = new Set<string>();

  constructor(computers: Computer[]) {
    this.computers = computers;
    for (const { settings } of computers) settings.offlineMode = 'nocloud';
  }

  async do({ deed, on, pick, number }: Step): Promise<void> {
    const one = this.computers[on]!;
    const { library, cloud } = one;
    this.#since.push({ deed });
    const oneOf = <Item>(items: readonly Item[]): Item | undefined => items[pick % items.length];
    if (deed === 'sync') return this.#sync(one);
    if (deed === 'sync at once')
      return void (await Promise.all(this.computers.map((each) => this.#sync(each, { isAlone: false }))));
    if (deed === 'choose') return this.#online(one, () => this.#choose(one, pick));
    if (deed === 'restart') return one.restart();
    if (deed === 'turn off') return void (await cloud.turnOff());
    if (deed === 'rest') return this.rest(pick);
    if (deed === 'back up') return this.#backUp(one);
    if (deed === 'take back') return takeBack(one, pick);
    if (deed === 'copy computer') {
      const other = this.computers[(on + 1) % this.computers.length]!;
      return this.#loseDisk(other, () => copyComputer(one, other, pick % 2 === 0));
    }
    if (deed === 'restore all' || deed === 'restore books' || deed === 'restore data') {
      const backup = oneOf(this.#backups.get(one) ?? []);
      if (!backup) return;
      return this.#loseDisk(one, () =>
        one.restart(async () => {
          const parts = {
            'restore all': ['Books', 'data', 'bin'],
            'restore books': ['Books'],
            'restore data': ['data'],
          };
          // Some programs give all that they restore a new time.
          const hasTimes = deed !== 'restore books' || pick % 2 === 0;
          for (const part of parts[deed])
            await replaceFolder(join(backup.folder, part), join(one.base, part), hasTimes);
          if (deed === 'restore all') one.settings.cloud = structuredClone(backup.cloud);
        }),
      );
    }
    if (deed === 'new book') {
      const title = oneOf(TITLES)!;
      await library.createBook({ title, structure: { body: [this.#newChapter(number)] } });
      return;
    }

    const { active, archived } = await library.listBooks();
    const book = oneOf(deed === 'unarchive' ? archived : deed === 'archive' ? active : [...active, ...archived]);
    if (!book) return;
    const { id } = book;
    this.#since.push({ deed, id });
    if (deed === 'archive') return library.archiveBook(id);
    if (deed === 'unarchive') return library.restoreBook(id);
    if (deed === 'rename book') return void (await library.renameBook(id, TITLES[number % TITLES.length]!));
    if (deed === 'clone') return void (await library.cloneBook(id, TITLES[number % TITLES.length]!));
    if (deed === 'move out') {
      const { dir } = await library.locate(id);
      return this.#loseDisk(one, () => rename(dir, join(one.base, 'bin', `out ${number}`)));
    }
    if (deed === 'delete') {
      const { texts } = await library.loadAllChapters(id);
      await library.deleteBook(id);
      await cloud.noteDeleted(id);
      this.#deleted.add(id);
      return this.#letGo(Object.values(texts).join());
    }

    await library.openBook(id);
    const { manifest, texts } = await library.loadAllChapters(id);
    const found = oneOf(allChapters(manifest));
    const anchorId = found?.chapter.id;
    if (deed === 'add') {
      await library.structureOp(id, {
        type: 'add',
        kind: 'chapter',
        anchorId,
        where: 'after',
        ...this.#newChapter(number),
      });
      return;
    }
    if (deed === 'add part')
      return void (await library.structureOp(id, { type: 'add', kind: 'part', title: titleOf(number) }));
    if (!found) return;
    const { chapter } = found;
    const text = texts[chapter.id] ?? '';
    const change = async (op: Parameters<typeof library.structureOp>[1]) => void (await library.structureOp(id, op));
    switch (deed) {
      case 'write':
      case 'rewrite': {
        const { md } = this.#newChapter(number);
        const next = deed === 'write' ? `${text}\n${md}` : md;
        await library.writeChapter(id, chapter.id, next, { base: text });
        await library.uncopied.keepAll();
        if (deed === 'rewrite') this.#letGo(text);
        return;
      }
      case 'retitle':
        return change({ type: 'update', id: chapter.id, title: titleOf(number) });
      case 'unnumber':
        return change({ type: 'update', id: chapter.id, unnumbered: !chapter.unnumbered });
      case 'move': {
        const part = oneOf(allParts(manifest));
        if (part && number % 2) return change({ type: 'moveTo', id: chapter.id, section: 'body', partId: part.id });
        return change({ type: 'move', id: chapter.id, direction: number % 3 ? 'up' : 'down' });
      }
      case 'remove':
        await change({ type: 'remove', id: chapter.id });
        this.#letGo(text);
    }
  }

  /** Deleted books stay deleted, and chapters in their order, unless something was done to them, or came from the past. */
  async #compareWithLast({ library }: Computer): Promise<void> {
    const { active, archived } = await library.listBooks();
    const books = await Promise.all([...active, ...archived].map(({ id }) => library.loadAllChapters(id)));
    const order = new Map(books.map(({ manifest: m }) => [m.id, allChapters(m).map(({ chapter }) => chapter.id)]));
    const has = (...deeds: Deed[]) => this.#since.some(({ deed }) => deeds.includes(deed));
    const doneTo = (book: string) => this.#since.flatMap(({ deed, id }) => (id === book ? [deed] : []));
    const isForgotten = has('turn off', 'restore books', 'restore data');
    if (isForgotten || has('take back', 'restore all', 'copy computer')) this.#deleted.clear();
    for (const id of this.#deleted)
      if (doneTo(id).every((deed) => deed === 'delete')) assert.ok(!order.has(id), `deleted book ${id} is back`);
    for (const [id, chapters] of isForgotten ? [] : order) {
      if (doneTo(id).some((deed) => ['add', 'add part', 'move', 'remove'].includes(deed))) continue;
      const before = this.#order.get(id) ?? chapters;
      const both = (list: string[]) => list.filter((one) => before.includes(one) && chapters.includes(one));
      assert.deepEqual(both(chapters), both(before), 'chapters are in another order');
    }
    for (const id of order.keys()) this.#deleted.delete(id);
    this.#order = order;
    this.#since = [];
  }

  #newChapter(number: number): { title: string; md: string } {
    this.#words.add(`w${number}`);
    return { title: titleOf(number), md: sentence(number) };
  }

  /** What was to be written was not. */
  forget({ number }: Step): void {
    this.#words.delete(`w${number}`);
  }

  #letGo(text: string): void {
    for (const word of wordsIn(text)) this.#gone.add(word);
  }

  /** Runs what takes something from a disk: words that are nowhere else go with it. */
  async #loseDisk(one: Computer, work: () => unknown): Promise<void> {
    const before = await wordsOn(one);
    await work();
    const others = await Promise.all(this.computers.map(wordsOn));
    for (const word of before)
      if (!this.#sent.has(word) && !others.some((words) => words.has(word))) this.#gone.add(word);
  }

  async #backUp(one: Computer): Promise<void> {
    const backups = this.#backups.get(one) ?? [];
    this.#backups.set(one, backups);
    const folder = join(one.base, `backup ${backups.length}`);
    await one.library.uncopied.keepAll(); // else a copy may be replaced while it is backed up
    for (const part of ['Books', 'data', 'bin']) await replaceFolder(join(one.base, part), join(folder, part));
    backups.push({ folder, cloud: structuredClone(one.settings.cloud) });
  }

  /** Computers are online only when a step says so. */
  async #online(one: Computer, work: () => Promise<void>): Promise<void> {
    one.settings.offlineMode = 'normal';
    try {
      await work();
      while (one.cloud.status().busy) await one.cloud.sync();
    } finally {
      one.settings.offlineMode = 'nocloud';
    }
  }

  /** Drive has no locks: of what several send at once, one may write over the other, and finds out at its next sync. */
  #sync(one: Computer, { isAlone = true } = {}): Promise<void> {
    const { cloud } = one;
    return this.#online(one, async () => {
      if (!cloud.status().enabled) {
        await cloud.signIn();
        await cloud.join({ password: PASSWORD, remember: true });
      } else await cloud.sync();
      const { state, pending, conflicts } = cloud.status();
      assert.equal(state, 'ok', `${one.name}: ${cloud.status().error}`);
      if (pending || !isAlone) return;
      const waiting = wordsIn(conflicts ? (await cloud.conflicts()).map(({ local }) => local.text).join() : '');
      for (const word of await wordsOn(one)) if (!waiting.has(word)) this.#sent.add(word);
    });
  }

  /** The writer answers what they are asked. */
  async #choose({ cloud }: Computer, pick: number): Promise<void> {
    if (!cloud.status().enabled) return;
    const found = await cloud.conflicts();
    const conflict = found[pick % found.length];
    if (!conflict) return;
    const choice = (['both', 'local', 'remote'] as const)[pick % 3]!;
    await cloud.resolve(conflict.id, choice);
    this.#since.push({ deed: 'add', id: conflict.bookId });
    const kept = wordsIn(choice === 'both' ? '' : conflict[choice].text);
    if (choice === 'both') return;
    const other = wordsIn(conflict[choice === 'local' ? 'remote' : 'local'].text);
    for (const word of other) if (!kept.has(word)) this.#gone.add(word);
  }

  /** Everybody syncs until nothing changes any more, and answers all questions. Then all have the same, and all of it. */
  async rest(pick: number): Promise<void> {
    let before = '';
    for (let round = 0; ; round++) {
      let questions = 0;
      for (const one of this.computers) {
        await this.#sync(one);
        for (let left = one.cloud.status().conflicts; left; left--, questions++)
          await this.#online(one, () => this.#choose(one, pick + questions));
        await openAll(one);
      }
      const shelves = await Promise.all(this.computers.map(shelfOf));
      const now = JSON.stringify(shelves);
      if (now === before && !questions) {
        for (const shelf of shelves) assert.deepEqual(shelf, shelves[0], 'the shelves differ');
        break;
      }
      if (round > 8) assert.deepEqual(JSON.parse(now), JSON.parse(before), 'the shelves never come to rest');
      before = now;
    }
    const [first] = this.computers;
    for (const { name, cloud } of this.computers) assert.equal(cloud.status().error, '', name);
    const pages = await pagesOf(first!);
    const words = wordsIn(pages.map(({ text }) => text).join());
    const told = wordsIn((await Promise.all(this.computers.map(toldOf))).join());
    const lost = [...this.#words].filter((word) => !words.has(word) && !this.#gone.has(word) && !told.has(word));
    assert.deepEqual(lost, [], 'words are lost');
    for (const { title, text } of pages) {
      assert.match(title, IS_TITLE);
      assert.ok(text.trim(), `“${title}” is empty`);
    }
    await this.#compareWithLast(first!);
    this.#sent.clear();
    for (const word of this.#words) {
      if (words.has(word)) {
        this.#sent.add(word);
        this.#gone.delete(word);
      } else this.#gone.add(word);
    }
  }
}

async function openAll({ library }: Computer): Promise<void> {
  const { active, archived } = await library.listBooks();
  for (const { id } of [...active, ...archived]) await library.openBook(id);
}

/** Every chapter that the books list. */
async function pagesOf({ library }: Computer): Promise<{ title: string; text: string }[]> {
  const { active, archived } = await library.listBooks();
  const books = await Promise.all([...active, ...archived].map(({ id }) => library.loadAllChapters(id)));
  return books.flatMap(({ manifest, texts }) =>
    allChapters(manifest).map(({ chapter: { id, title } }) => ({ title: textOf(title), text: texts[id] ?? '' })),
  );
}

const wordsOn = async (one: Computer) => wordsIn((await pagesOf(one)).map(({ text }) => text).join());

/** The copies that a writer is told of. */
async function toldOf({ library }: Computer): Promise<string> {
  const { active, archived } = await library.listBooks();
  const kept = await Promise.all([undefined, ...active, ...archived].map((book) => library.keptEdits(book?.id)));
  return (await Promise.all(kept.flat().map(({ file }) => (file ? readFile(file, 'utf8') : '')))).join();
}

/** What syncs, by book: two books of one title may have their folders' names the other way round elsewhere. */
async function shelfOf(one: Computer): Promise<Record<string, string>> {
  const files = await one.shelf();
  return Object.fromEntries(
    Object.entries(files)
      .map(([path, text]): [string, string] => {
        const [, archive = '', folder, rel] = /^(_Archive\/)?([^/]+)\/(.*)$/.exec(path) ?? [];
        const record = files[`${archive}${folder}/book.json`];
        return [record ? `${archive}${JSON.parse(record).id}/${rel}` : path, text];
      })
      .sort(([a], [b]) => (a < b ? -1 : 1)),
  );
}

async function replaceFolder(from: string, to: string, hasTimes = true): Promise<void> {
  await rm(to, { recursive: true, force: true, maxRetries: 5 });
  await mkdir(dirname(to), { recursive: true });
  await cp(from, to, { recursive: true, preserveTimestamps: hasTimes });
}

/** Puts a deleted book back where it was, as the system's recycle bin does when nothing is in its place. */
async function takeBack({ base, root, library }: Computer, pick: number): Promise<void> {
  const bin = join(base, 'bin');
  const books: string[] = [];
  for (const name of (await readdir(bin)).sort()) if (existsSync(join(bin, name, 'book.json'))) books.push(name);
  const name = books[pick % books.length];
  if (!name) return;
  const { id } = JSON.parse(await readFile(join(bin, name, 'book.json'), 'utf8'));
  const { active, archived } = await library.listBooks();
  const folder = name.slice(name.indexOf(' ') + 1);
  if ([...active, ...archived].some((book) => book.id === id) || (await readdir(root)).includes(folder)) return;
  await rename(join(bin, name), join(root, folder));
}

/** Sets a computer up with the data of another one, in the same place or, for all that its program knows, in a new one. */
async function copyComputer(from: Computer, to: Computer, hasSamePlace: boolean): Promise<void> {
  await to.restart(async () => {
    for (const part of ['Books', 'data', 'bin']) await replaceFolder(join(from.base, part), join(to.base, part));
    to.settings.cloud = structuredClone(from.settings.cloud);
    const state = join(to.data, 'bookshelves/one/cloud-sync.json');
    if (!hasSamePlace) return;
    const text = await readFile(state, 'utf8').catch(() => '');
    if (text) await writeFile(state, text.replaceAll(from.base, to.base));
  });
}

/** Plays a story on computers that share a bookshelf. Gives what failed after which steps; the empty text when nothing did. */
export async function play(t: TestContext, { names, steps }: Story): Promise<string> {
  await using google = await startGoogle();
  const computers: Computer[] = [];
  const { openBrowser } = google.services; // it waits for a busy machine
  for (const [at, name] of names.entries())
    computers.push(await computer(t, name, { ...using(google), openBrowser }, at ? {} : FIRST));
  const done: string[] = [];
  try {
    await together(...(computers as [Computer]));
    const months = new Months(computers);
    for (const step of steps) {
      done.push(`${step.number} ${names[step.on]}: ${step.deed} (${step.pick})`);
      await idsOf
        .run(new Chance(step.number), () => months.do(step))
        .catch((error) => {
          // A title is taken, say: the writer does something else.
          if (!(error instanceof LibraryError) || !['EXISTS', 'CHANGED', 'NOT_FOUND'].includes(error.code)) throw error;
          done.push(`  ${error.message}`);
          months.forget(step);
        });
    }
    await idsOf.run(new Chance(-1), () => months.rest(0));
    return '';
  } catch (error) {
    return [...done, error instanceof Error ? error.stack : error].join('\n');
  } finally {
    for (const { cloud, base } of computers) {
      await cloud.dispose();
      await rm(base, { recursive: true, force: true, maxRetries: 10 });
    }
  }
}

/** Takes steps out of a story for as long as it still fails, and gives the failure of the shortest one. */
export async function shortest(t: TestContext, story: Story, failure: string): Promise<string> {
  let [{ steps }, last] = [story, failure];
  for (let size = steps.length >> 1; size; size >>= 1)
    for (let at = 0; at < steps.length; ) {
      const fewer = steps.toSpliced(at, size);
      const found = await play(t, { ...story, steps: fewer });
      if (found) [steps, last] = [fewer, found];
      else at += size;
    }
  return last;
}
