import assert from 'node:assert/strict';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Program } from '../program.ts';
import type { Chance } from './chance.ts';
import type { SmallDisk } from './smallDisk.ts';
import { type Words, wordsIn } from './words.ts';

interface Surroundings {
  program: Program;
  words: Words;
  chance: Chance;
  tell(deed: string): void;
  disk: SmallDisk | undefined;
}

/** A click that finds nothing to click is no fault: another program may have changed what is there. */
const PATIENCE = 2000;
/** So much in a row that leads nowhere is one. */
const MOST_IN_VAIN = 25;
const CLOSE_LIMIT = 120_000;
const ANSWERS = { stay: 'Stay', lose: /and lose it$/ };

/** Someone who writes in the real window, restless and in no order. */
export class Writer {
  readonly #in: Surroundings;
  /** The keyboard led out of the text: who wants to write there again clicks into it. */
  #isOutside = false;
  #inVain = 0;
  #typedLast: string[] = [];

  constructor(surroundings: Surroundings) {
    this.#in = surroundings;
  }

  get #page() {
    return this.#in.program.page;
  }

  get #text() {
    return this.#page.getByRole('textbox', { name: 'Chapter text' });
  }

  get #rail() {
    return this.#page.getByRole('navigation', { name: 'Chapters' });
  }

  #press = (key: string): Promise<void> => this.#page.keyboard.press(key);

  readonly #writing = {
    type: () => this.#type(),
    typeAtEnd: async () => {
      await this.#clickText();
      await this.#type();
    },
    typeAtStart: async () => {
      await this.#clickText();
      await this.#press('Control+Home');
      await this.#type();
    },
  };

  readonly #usual = {
    indent: () => this.#press(this.#in.chance.oneOf(['Tab', 'Shift+Tab', 'Enter'])),
    leaveText: async () => {
      await this.#press('Escape');
      for (let count = this.#in.chance.below(3); count > 0; count--) await this.#press('Tab');
      this.#isOutside = true;
    },
    undo: () => this.#takeBack(() => this.#press('Control+z')),
    redo: () => this.#press('Control+Shift+z'),
    deleteLetters: () =>
      this.#takeBack(async () => {
        for (let count = this.#in.chance.below(30); count > 0; count--) await this.#press('Backspace');
      }),
    save: () => this.#press('Control+s'),
    turnAway: () => this.#page.evaluate(() => void window.dispatchEvent(new Event('blur'))),
    openChapter: async () => {
      await this.#clickChapter();
      if (this.#in.chance.of(0.6)) await this.#type();
    },
    openSeveral: async () => {
      for (let count = 2 + this.#in.chance.below(3); count > 0; count--) await this.#clickChapter();
      await this.#type();
    },
    addChapter: async () => {
      await this.#rail.locator('.rail-add').click();
      this.#isOutside = false;
      await this.#type();
    },
    retitle: async () => {
      await this.#page.locator('.chapter-title').click();
      await this.#press('End');
      await this.#page.keyboard.type(` ${this.#in.chance.oneOf(['Ebb', 'Flood', 'Spring'])}`);
      await this.#press('Enter');
      this.#isOutside = false;
      if (this.#in.chance.of(0.5)) await this.#type();
    },
    menuByMouse: async () => {
      const entries = ['Move up', 'Move down', 'Add chapter after', 'Numbered', 'Back matter', 'Main text'];
      await this.#chapterMenu(this.#in.chance.oneOf(entries));
      if (this.#in.chance.of(0.5)) await this.#type();
    },
    menuByKeyboard: async () => {
      await this.#rail.locator('.current').getByTitle('Chapter actions').focus();
      this.#isOutside = true;
      await this.#press('Enter');
      for (let count = this.#in.chance.below(6); count > 0; count--) await this.#press('ArrowDown');
      await this.#press(this.#in.chance.oneOf(['Enter', 'Escape']));
    },
    deleteChapter: async () => {
      if (this.#in.chance.of(0.6)) return;
      await this.#chapterMenu('Delete chapter…');
      await this.#page.getByRole('button', { name: 'Delete chapter' }).click();
    },
    writeCast: () => this.#writeCast(),
  };

  readonly #rare = {
    shelf: async () => {
      await this.#page.getByRole('button', { name: 'Bookshelf' }).click();
      await this.openBook();
    },
    reload: async () => {
      await this.#press('Control+r');
      await sleep(300);
      if (await this.#isAsked()) await this.#answer();
    },
    restart: async () => {
      await this.close();
      await sleep(this.#in.chance.wait(5000));
      await this.start();
    },
  };

  /** Does one thing more, whatever it is. */
  async goOn(): Promise<void> {
    const { chance, tell } = this.#in;
    const kinds = [this.#writing, this.#writing, this.#writing, this.#usual, this.#usual, this.#usual];
    const kind: Record<string, () => Promise<unknown>> = chance.of(0.04) ? this.#rare : chance.oneOf(kinds);
    const name = chance.oneOf(Object.keys(kind));
    tell(`writer: ${name}`);
    try {
      if (await this.#isReady()) await kind[name]!();
      this.#inVain = 0;
    } catch (error) {
      if (error instanceof assert.AssertionError) throw error;
      tell(`  in vain: ${String(error).split('\n')[0]}`);
      if (++this.#inVain > MOST_IN_VAIN) assert.fail('Nothing can be done in the window any more.');
    }
  }

  async start(): Promise<void> {
    const { program, disk } = this.#in;
    for (;;)
      try {
        await program.start();
        break;
      } catch (error) {
        if (!disk || !/data cannot be written/.test(String(error))) throw error;
        await disk.empty(); // without any room the program says so and ends
        program.log = '';
      }
    await this.#listen();
    await this.openBook();
  }

  async openBook(): Promise<void> {
    this.#isOutside = false;
    await this.#page.getByRole('button', { name: 'Continue writing' }).last().click();
    await this.#page.locator('main.writing').waitFor();
  }

  /** Closes the window and answers what is asked before it goes. */
  async close(): Promise<void> {
    const { program, disk, words } = this.#in;
    const { process: child } = program;
    let wasFull = false;
    const late = performance.now() + CLOSE_LIMIT;
    const leave = () => this.#page.close({ runBeforeUnload: true });
    await leave();
    while (child.exitCode === null && child.signalCode === null) {
      assert.ok(performance.now() < late, 'The program did not end.');
      wasFull ||= disk?.isFull ?? false;
      if ((await this.#isAsked()) && !(await this.#answer())) await leave();
      await sleep(50);
    }
    if (wasFull) await words.endedWithoutRoom();
  }

  /** Answers whether there is a page to write on; a dialog that is in the way goes. */
  async #isReady(): Promise<boolean> {
    const page = this.#page;
    page.setDefaultTimeout(PATIENCE);
    await this.#in.words.look();
    if (await page.locator('[aria-modal]').count()) {
      if (await this.#isAsked()) await this.#answer();
      else await this.#press('Escape');
      return false;
    }
    if (!(await page.locator('main.writing').count())) {
      await this.openBook();
      return false;
    }
    const [notice] = await page.locator('.notice').elementHandles(); // a later one may soon have its place
    if (notice && this.#in.chance.of(0.3)) {
      const words = wordsIn(await notice.innerText());
      await notice.waitForSelector('[aria-label="Dismiss"]').then((button) => button.click());
      this.#in.words.takenOut('mine', words, new Set()); // it may have had the only copy
    }
    const choice = page.getByRole('button', { name: 'Keep my version' });
    if ((await choice.count()) && this.#in.chance.of(0.4)) await this.#settleConflict();
    if (await this.#text.count()) return true;
    const first = page.getByRole('button', { name: 'Add the first chapter' });
    await ((await first.count()) ? first.click() : this.#clickChapter());
    return false;
  }

  async #settleConflict(): Promise<void> {
    const loadsTheirs = this.#in.chance.of(0.5);
    this.#in.tell(`writer: chooses ${loadsTheirs ? 'the version on disk' : 'their own'}`);
    if (loadsTheirs) this.#in.words.leftInCopy(await this.#wordsOnPage()); // as the question says
    await this.#page.getByRole('button', { name: loadsTheirs ? 'Load version from disk' : 'Keep my version' }).click();
  }

  async #type(): Promise<void> {
    const { chance, words, tell } = this.#in;
    const field = () => this.#page.evaluate(() => document.activeElement?.className);
    // Who sees no cursor clicks into the text: a page that did not come, or went, leaves none.
    if (this.#isOutside || !(await field())) await this.#clickText();
    const typed = Array.from({ length: 1 + chance.below(4) }, () => words.make('mine'));
    tell(`  ${typed.join(' ')} (${await field()})`);
    words.written(typed);
    this.#typedLast = typed;
    await this.#page.keyboard.type(` ${typed.join(' ')}${chance.oneOf(['', '.', '\n'])}`);
  }

  /** Puts the cursor where no word is cut in two. */
  async #clickText(): Promise<void> {
    await this.#text.locator(':scope > *').last().click();
    await this.#press('Control+End');
    this.#isOutside = false;
  }

  async #clickChapter(): Promise<void> {
    const rows = await this.#rail.locator('[data-rail-row] > button:first-child').all();
    await this.#in.chance.oneOf(rows).click();
    this.#isOutside = false;
  }

  async #chapterMenu(entry: string): Promise<void> {
    const rows = await this.#rail.locator('[data-rail-row]', { has: this.#page.getByTitle('Chapter actions') }).all();
    const row = this.#in.chance.oneOf(rows);
    await row.hover();
    await row.getByTitle('Chapter actions').click();
    await this.#page.getByRole('menuitem', { name: entry }).click();
  }

  /** What was on the page before and is not there afterwards, the writer took out. */
  async #takeBack(deed: () => Promise<unknown>): Promise<void> {
    await this.#page.locator('.unseen').waitFor({ state: 'detached' });
    const before = new Set([...(await this.#wordsOnPage()), ...this.#typedLast]); // which may just be on their way
    await deed();
    this.#in.words.takenOut('mine', before, await this.#wordsOnPage());
  }

  async #wordsOnPage(): Promise<Set<string>> {
    return wordsIn(await this.#text.innerText());
  }

  /** Adds a word to an entry of the cast, as its screen would. */
  async #writeCast(): Promise<void> {
    const { words, chance } = this.#in;
    const word = words.make('mine');
    const isSaved = await this.#page.evaluate(
      async ({ word, pause }) => {
        const book = new URLSearchParams(location.hash.slice(1)).get('id')!;
        const ask = async (channel: string, ...args: unknown[]) => {
          const reply = (await bookApi.invoke(channel as 'characters:read', ...(args as [never, never]))) as never;
          return reply as { ok: boolean; data: { text: string } };
        };
        const { data: scope } = await ask('characters:scope', book);
        const read = await ask('characters:read', scope, 'ann');
        if (!read.ok) return false;
        await new Promise((done) => setTimeout(done, pause));
        const base = read.data.text;
        const text = `${base.trimEnd()}\n\nShe likes ${word}.\n`;
        return (await ask('characters:write', scope, 'ann', text, { base })).ok;
      },
      { word, pause: chance.wait(1000) },
    );
    if (isSaved) words.written([word]);
  }

  #isAsked(): Promise<boolean> {
    const question = this.#page.getByRole('button', { name: ANSWERS.lose });
    return question.isVisible().catch(() => false);
  }

  /** What is kept nowhere is the writer's to let go of. Answers whether they did. */
  async #answer(): Promise<boolean> {
    const { chance, words, tell, disk } = this.#in;
    const givesUp = chance.of(0.5);
    tell(`writer: ${givesUp ? 'would rather lose the text' : 'stays'}`);
    if (givesUp) await words.givenUp();
    else await disk?.empty();
    await this.#page.getByRole('button', { name: givesUp ? ANSWERS.lose : ANSWERS.stay }).click();
    return givesUp;
  }

  /** Hears every notice of this window, however short it stays. */
  async #listen(): Promise<void> {
    await this.#page.exposeFunction('heard', (notice: string) => this.#in.words.heard(notice));
    const listen = () => {
      const heard = new Set<string>();
      const tell = () => {
        for (const { textContent: notice } of document.querySelectorAll('.notice')) {
          if (heard.has(notice)) continue;
          heard.add(notice);
          (window as unknown as { heard(notice: string): void }).heard(notice);
        }
      };
      new MutationObserver(tell).observe(document, { childList: true, subtree: true });
      tell();
    };
    await this.#page.addInitScript(listen);
    await this.#page.evaluate(listen);
  }
}
