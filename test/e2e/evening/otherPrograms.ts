import { execFile } from 'node:child_process';
import { open, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { Chance } from './chance.ts';
import type { SmallDisk } from './smallDisk.ts';
import { type Words, wordsIn } from './words.ts';

interface Surroundings {
  /** The folder of the book. */
  book: string;
  words: Words;
  chance: Chance;
  disk: SmallDisk | undefined;
  /** So many milliseconds may lie between reading a text and writing back what was made of it. */
  longestWait: number;
  tell(deed: string): void;
}

const CAST = 'characters';

/** AI agents, git and a disk that fills: all that happens to a book's folder while its writer is at work. */
export class OtherPrograms {
  readonly #in: Surroundings;
  #isOver = false;
  /** They write one after the other, so that each knows what it takes out. */
  #turn: Promise<unknown> = Promise.resolve();

  constructor(surroundings: Surroundings) {
    this.#in = surroundings;
  }

  /** All of them are at work until `end` is called. */
  async work(): Promise<void> {
    const { disk, longestWait } = this.#in;
    await this.#git('init', '-q').catch(() => {}); // a computer without git has one hand less at work
    await Promise.all([
      this.#again(() => this.#rewriteText(), 3000),
      this.#again(() => this.#rewriteText(), 3000),
      this.#again(() => this.#rewriteText(), longestWait),
      this.#again(() => this.#changeBook(), longestWait),
      this.#again(() => this.#useGit(), longestWait / 2),
      disk && this.#again(() => this.#fillDisk(disk), longestWait),
    ]);
  }

  end(): void {
    this.#isOver = true;
  }

  async #again(deed: () => Promise<unknown>, longestPause: number): Promise<void> {
    while (!this.#isOver) {
      await this.#pause(longestPause);
      if (!this.#isOver)
        await deed().catch((error) => this.#in.tell(`  failed: ${String(error.message).split('\n')[0]}`));
    }
  }

  async #pause(longest: number): Promise<void> {
    const end = performance.now() + this.#in.chance.wait(longest);
    while (!this.#isOver && performance.now() < end) await sleep(20);
  }

  #inTurn<Result>(deed: () => Promise<Result>): Promise<Result> {
    const done = this.#turn.then(deed);
    this.#turn = done.catch(() => {});
    return done;
  }

  async #textFiles(): Promise<string[]> {
    const { book } = this.#in;
    const folders = ['chapters', CAST].map(async (folder) => {
      const names = await readdir(join(book, folder)).catch(() => []);
      return names.filter((name) => name.endsWith('.md')).map((name) => join(folder, name));
    });
    return (await Promise.all(folders)).flat();
  }

  async #newest(files: string[]): Promise<string | undefined> {
    const times = await Promise.all(files.map(async (file) => (await stat(join(this.#in.book, file))).mtimeMs));
    return files[times.indexOf(Math.max(...times))];
  }

  /** An agent makes something of a chapter or an entry of the cast, and takes its time. */
  async #rewriteText(): Promise<void> {
    const { book, words, chance, tell, longestWait } = this.#in;
    const files = await this.#textFiles();
    const file = chance.of(0.6) ? await this.#newest(files) : chance.oneOf(files); // often the one that is written in
    if (!file) return;
    const read = await readFile(join(book, file), 'utf8');
    await this.#pause(longestWait);
    const paragraphs = read.trimEnd().split('\n\n');
    const at = chance.below(paragraphs.length) + (file.startsWith(CAST) ? 1 : 0);
    paragraphs.splice(at, chance.of(0.3) ? 1 : 0, `Then ${words.make('theirs')} came.`);
    tell(`agent: writes ${file}`);
    await this.#write(file, `${paragraphs.join('\n\n')}\n`);
  }

  #write(file: string, text: string): Promise<void> {
    return this.#inTurn(() => this.#replace(file, text));
  }

  /** To be called in turn. */
  async #replace(file: string, text: string): Promise<void> {
    const { book, words, chance } = this.#in;
    const path = join(book, file);
    const ways = {
      inPlace: () => writeFile(path, text),
      async byMove() {
        try {
          await writeFile(`${path}.new`, text);
          await rename(`${path}.new`, path);
        } finally {
          await rm(`${path}.new`, { force: true }); // words are not to be found where no reader looks
        }
      },
      async inPieces() {
        await using handle = await open(path, 'w');
        await handle.write(text.slice(0, text.length / 2));
        await sleep(chance.wait(2000));
        await handle.write(text.slice(text.length / 2));
      },
    };
    const textNow = () => readFile(path, 'utf8').catch(() => '');
    const before = wordsIn(await textNow());
    try {
      await ways[chance.oneOf(['inPlace', 'byMove', 'inPieces'] as const)]();
      words.written([...wordsIn(text)].filter((word) => word.startsWith('theirs') && !before.has(word)));
      words.takenOut('theirs', before, wordsIn(text));
    } catch (error) {
      words.takenOut('theirs', before, wordsIn(await textNow()));
      throw error;
    }
  }

  /** An agent changes the record, adds a chapter, or joins two. */
  async #changeBook(): Promise<void> {
    const { book, words, chance, tell, longestWait } = this.#in;
    const record = join(book, 'book.json');
    const read = await readFile(record, 'utf8');
    const deeds = {
      writesBackRecord: async () => {
        await this.#pause(longestWait);
        await this.#write('book.json', read);
      },
      givesNewIds: () =>
        this.#write('book.json', read.replaceAll(/("type": "chapter",\s*"id": ")/g, `$1n${chance.below(1000)}`)),
      async damagesRecord() {
        await writeFile(record, `<<<<<<< HEAD\n${read}`);
        await sleep(chance.wait(5000));
        await writeFile(record, read);
      },
      deletesRecord: () => rm(record),
      /** To another name, or out of the bookshelf. */
      movesBook: () =>
        this.#inTurn(async () => {
          const place = chance.oneOf([`${book} 2`, join(book, '../../away')]);
          await rename(book, place);
          await sleep(chance.wait(8000));
          await rename(place, book);
        }),
      addsChapter: () => {
        const word = words.make('theirs');
        return this.#write(`chapters/added-${word}.md`, `# Added\n\nAnd ${word} was new.\n`);
      },
      joinsChapters: async () => {
        const files = (await this.#textFiles()).filter((file) => file.startsWith('chapters'));
        const [one, two] = [chance.oneOf(files), chance.oneOf(files)];
        if (one === two || !one || !two) return;
        const texts = await Promise.all([one, two].map((file) => readFile(join(book, file), 'utf8')));
        await this.#pause(longestWait);
        await this.#inTurn(async () => {
          await this.#replace(one, texts.join('\n'));
          const lost = wordsIn(await readFile(join(book, two), 'utf8'));
          await rm(join(book, two));
          words.takenOut('theirs', lost, wordsIn(texts.join()));
        });
      },
    };
    const deed = chance.oneOf(Object.keys(deeds) as (keyof typeof deeds)[]);
    tell(`agent: ${deed}`);
    await deeds[deed]();
  }

  #git(...args: string[]): Promise<unknown> {
    const who = ['-c', 'user.name=Agent', '-c', 'user.email=agent@example.org'];
    return promisify(execFile)('git', ['-C', this.#in.book, ...who, ...args]);
  }

  async #useGit(): Promise<void> {
    const { chance, words, tell, book } = this.#in;
    const back = `HEAD~${1 + chance.below(3)}`;
    const commands = chance.oneOf([
      ...Array(4).fill(['add -A', 'commit -qm Evening']),
      [`reset -q --hard ${back}`, 'clean -fdq'],
      ['checkout -qf -B draft'],
      [`checkout -qf -B other ${back}`],
      ['checkout -qf draft'],
      ['checkout -q -- book.json'],
      ['merge -q draft'],
    ]) as string[];
    tell(`git: ${commands.join(', ')}`);
    await this.#inTurn(async () => {
      const inBook = async () => {
        const texts = (await this.#textFiles()).map((file) => readFile(join(book, file), 'utf8').catch(() => ''));
        return wordsIn((await Promise.all(texts)).join());
      };
      const before = await inBook();
      try {
        for (const command of commands) await this.#git(...command.split(' '));
      } finally {
        words.takenOut('theirs', before, await inBook());
      }
    });
  }

  async #fillDisk(disk: SmallDisk): Promise<void> {
    const { chance, tell, longestWait } = this.#in;
    await sleep(longestWait / 3); // mostly there is room
    if (this.#isOver) return;
    tell('disk: full');
    await disk.fill();
    await this.#pause(longestWait);
    await sleep(chance.wait(3000));
    await disk.empty();
    tell('disk: empty');
  }
}
