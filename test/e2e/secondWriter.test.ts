import assert from 'node:assert/strict';
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { person } from '../main/characters/cast.ts';
import { Chance } from './evening/chance.ts';
import { startProgram } from './program.ts';
import { rewrite, sentence } from './secondWriter/otherProgram.ts';

/** For a long run by hand: `ROUNDS=300 SEED=7`. */
const ROUNDS = Number(process.env.ROUNDS ?? 4);
const SEED = Number(process.env.SEED ?? 1);
const LIMIT = 60_000;

const chance = new Chance(SEED);
let names = 0;
const newName = () => `S${++names}`;
const paragraph = () => Array.from({ length: 1 + chance.below(4) }, () => sentence(chance, newName())).join(' ');
const text = (paragraphs: number) => Array.from({ length: paragraphs }, paragraph).join('\n\n');

const program = await startProgram({
  books: {
    'Weir/book.json': { title: 'Weir', body: [{ type: 'chapter', id: 'one', title: 'One', file: 'chapters/one.md' }] },
    'Weir/chapters/one.md': `${text(12)}\n`,
    'Weir/characters/oda.md': person('oda', 'Oda', { Background: text(3), Quirks: text(4), Notes: text(2) }),
    'Weir/notes/rulings.md': `${text(12)}\n`,
  },
});
after(() => program[Symbol.asyncDispose]());
const { page } = program;
const button = (name: string | RegExp) => page.getByRole('button', { name });

async function eventually(what: string, holds: () => Promise<boolean> | boolean) {
  for (const late = performance.now() + LIMIT; !(await holds()); await page.waitForTimeout(20))
    assert.ok(performance.now() < late, what);
}

/** Where a writer writes, and the file that it comes to. */
interface Desk {
  file: string;
  /** The fields with its text. */
  fields: string;
  isSaved: () => Promise<boolean>;
}

/** Each word is whole, once there, and in the sentence that it was typed in. */
function check(file: string, typed: ReadonlyMap<string, string>, story: string) {
  const sentences = file.split(/[.\n]/);
  for (const [word, name] of typed) {
    const found = sentences.filter((one) => new RegExp(`(?<![\\p{L}\\p{N}])${word}(?![\\p{L}\\p{N}])`, 'u').test(one));
    const isInPlace = found.length === 1 && (!name || found[0]!.split(/[^\w]/).includes(name));
    assert.ok(isInPlace, `seed ${SEED}: ${word}, typed in ${name || 'a sentence of its own'}\n${story}\n${file}`);
  }
}

/** Puts the cursor behind one of the words, or behind the blank after it, or at a paragraph's end; answers whose sentence it is in. */
const goTo = (fields: string, share: number, place: 'word' | 'blank' | 'end') =>
  page.evaluate(
    ({ fields, share, place }) => {
      const all = [...document.querySelectorAll<HTMLElement>(fields)].flatMap((field) => {
        if (field instanceof HTMLTextAreaElement) return [{ field, node: undefined, text: field.value }];
        const nodes = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
        const texts: { field: HTMLElement; node: Text | undefined; text: string }[] = [];
        while (nodes.nextNode()) {
          const node = nodes.currentNode as Text;
          texts.push({ field, node, text: node.data });
        }
        return texts;
      });
      const pattern = { word: /(?<=\w)(?= \w)/g, blank: /(?<=\w )(?=\w)/g, end: /(?<=\.)(?=\n|$)/g }[place];
      const places = all.flatMap(({ field, node, text }) =>
        Array.from(text.matchAll(pattern), ({ index }) => ({ field, node, text, index })),
      );
      const { field, node, text, index } = places[Math.floor(share * places.length)]!;
      field.focus();
      if (field instanceof HTMLTextAreaElement) field.setSelectionRange(index, index);
      else getSelection()!.collapse(node!, index);
      // A word in italics parts the text of a paragraph: its name stands in an earlier part.
      const range = new Range();
      if (node) {
        range.selectNodeContents(node.parentElement!.closest('p')!);
        range.setEnd(node, index);
      }
      const sentence = (node ? String(range) : text.slice(0, index)).split(/[.\n]/).at(-1)!;
      return /S\d+/.exec(sentence)?.[0] ?? '';
    },
    { fields, share, place },
  );

async function write({ file, fields, isSaved }: Desk, rounds: number) {
  const path = join(program.bookshelf, 'Weir', file);
  const read = () => readFileSync(path, 'utf8');
  const shown = () =>
    page
      .locator(fields)
      .evaluateAll((all) => all.map((one) => (one as HTMLTextAreaElement).value ?? one.textContent).join('\n'));
  const save = async () => {
    await page.keyboard.press('Control+s');
    await eventually(`${file} is not saved`, async () => {
      const choice = button('Keep my version');
      if (await choice.isVisible()) await choice.click({ timeout: 1000 }).catch(() => {});
      return isSaved();
    });
  };
  const typed = new Map<string, string>();
  const story: string[] = [];
  for (let round = 0; round < rounds; round++) {
    const word = `q${round.toString(2).replaceAll('0', 'i').replaceAll('1', 'o')}x`;
    const place = chance.oneOf(['word', 'blank', 'end'] as const);
    const name = await goTo(fields, chance.below(1000) / 1000, place);
    const newLine = chance.of(0.5) && (fields.includes('textarea') ? '\n\n' : '\n');
    const keys = { word: ` ${word}`, blank: `${word} `, end: `${newLine || ' '}${word}.` }[place];
    const cut = chance.below(keys.length + 1);
    await page.keyboard.type(keys.slice(0, cut));
    await save();

    const added = newName();
    const isTheirs = (sentence: string) => /\bq/.test(sentence) || (name !== '' && sentence.split(/\W/).includes(name));
    const next = rewrite(read(), added, chance, isTheirs);
    story.push(
      `${round}: ${JSON.stringify([keys.slice(0, cut), keys.slice(cut)])} at a ${place} of ${name}, then ${added}`,
    );
    if (chance.of(0.5)) writeFileSync(path, next);
    else {
      writeFileSync(`${path}.new`, next);
      renameSync(`${path}.new`, path);
    }
    if (chance.of(0.7)) await eventually(`${added} does not come`, async () => (await shown()).includes(added));
    else await page.waitForTimeout(chance.wait(1500));
    await page.keyboard.type(keys.slice(cut));
    await save();
    typed.set(word, place === 'end' ? '' : name);
    check(read(), typed, story.slice(-3).join('\n'));
  }
}

test('what is typed into a chapter while another program changes it stands whole in its sentence', async () => {
  await button('Continue writing').last().click();
  await page.getByLabel('Chapter text').waitFor();
  const isSaved = () => page.getByText(/^(Saved \d|All changes saved)/).isVisible();
  await write({ file: 'chapters/one.md', fields: '.ProseMirror', isSaved }, 3 * ROUNDS);
});

test('and so does what is typed into an entry and a notes page', async () => {
  await button('Characters').first().click();
  const isSaved = async () => (await page.locator('.entry [role=status]').textContent()) === 'Saved';
  const fields = '.entry textarea';
  await button(/^Oda/).click();
  await page.getByLabel('Quirks').waitFor();
  await write({ file: 'characters/oda.md', fields, isSaved }, ROUNDS);
  await button('Rulings').click();
  await page.getByLabel('Rulings').waitFor();
  await write({ file: 'notes/rulings.md', fields, isSaved }, ROUNDS);
});

test('a section that another program takes out stays as long as the writer is in it', async () => {
  const path = join(program.bookshelf, 'Weir/characters/oda.md');
  await button(/^Oda/).click();
  await page.getByLabel('Quirks').press('Control+End');
  writeFileSync(path, readFileSync(path, 'utf8').replace(/## Quirks.*?(?=## )/s, ''));
  await eventually('the section is not emptied', async () => !(await page.getByLabel('Quirks').inputValue()));
  await page.keyboard.type('She hums.');
  await eventually('it is not saved', () => /## Quirks\n\nShe hums\.\n\n## /.test(readFileSync(path, 'utf8')));
});

test('who writes in an entry that another program deletes writes on there, also after a rest', async () => {
  const path = join(program.bookshelf, 'Weir/characters/oda.md');
  const text = page.getByLabel('Quirks');
  await button(/^Oda/).click();
  await text.press('Control+End');
  await page.locator('.entry [role=status]', { hasText: /^Saved$/ }).waitFor();
  rmSync(path);
  await button(/^Oda/).waitFor({ state: 'detached' });
  await page.waitForTimeout(1000);
  await page.keyboard.type(' The rest.');
  await eventually('it is not saved', () => existsSync(path) && readFileSync(path, 'utf8').includes(' The rest.'));
});

test('a notes page outlives its file, and says where the words are that another program takes out again', async () => {
  const path = join(program.bookshelf, 'Weir/notes/rulings.md');
  const text = page.getByLabel('Rulings');
  await button('Rulings').click();
  await text.press('Control+End');
  const before = readFileSync(path, 'utf8');
  rmSync(path);
  await page.waitForTimeout(4000); // what seems to be empty is shown after 3 seconds
  await page.keyboard.type(' Herons return.');
  await eventually('it is not saved', () => existsSync(path) && readFileSync(path, 'utf8').includes(' Herons return.'));
  assert.equal(readFileSync(path, 'utf8'), `${before} Herons return.\n`);
  await page.locator('.entry [role=status]', { hasText: /^Saved$/ }).waitFor();
  writeFileSync(path, before);
  const notice = await page.getByText(/^The Rulings page was changed by another program/).textContent();
  const copy = join(program.bookshelf, 'Weir', notice!.split(': ')[1]!);
  assert.match(readFileSync(copy, 'utf8'), / Herons return\.\n$/);
});

test('an input method on a page that another program changes is told to begin anew', async () => {
  const path = join(program.bookshelf, 'Weir/notes/rulings.md');
  const text = page.getByLabel('Rulings');
  await button('Rulings').click();
  await text.press('Control+End');
  await text.evaluate((field) => field.addEventListener('compositionend', () => field.setAttribute('data-ended', '')));
  const input = await page.context().newCDPSession(page);
  await input.send('Input.imeSetComposition', { text: 'にほ', selectionStart: 2, selectionEnd: 2 });
  await eventually('it is not saved', () => readFileSync(path, 'utf8').includes('にほ'));
  await page.locator('.entry [role=status]', { hasText: /^Saved$/ }).waitFor();
  writeFileSync(path, `Theirs.\n\n${readFileSync(path, 'utf8')}`);
  await eventually('the change does not come', async () => (await text.inputValue()).startsWith('Theirs.'));
  assert.equal(await text.getAttribute('data-ended'), '');
});

test('who writes in an entry goes on there, though its file is half or empty for a while', async () => {
  const path = join(program.bookshelf, 'Weir/characters/oda.md');
  const text = page.getByLabel('Quirks');
  await button(/^Oda/).click();
  await text.press('Control+End');
  const file = readFileSync(path, 'utf8');
  writeFileSync(path, file.slice(0, file.indexOf('## Quirks')));
  await eventually('the section is not emptied', async () => !(await text.inputValue()));
  writeFileSync(path, '');
  await page.waitForTimeout(1000);
  writeFileSync(path, file);
  await eventually('the section does not come back', async () => Boolean(await text.inputValue()));
  await page.keyboard.type(' So.');
  assert.match(await text.inputValue(), /\S So\.$/);
});
