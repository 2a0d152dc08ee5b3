import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import { type Program, startProgram } from './program.ts';

let program: Program;
let page: Page;
before(async () => {
  program = await startProgram({ books: { 'Tide/Opening.md': 'The weir froze on a Tuesday.\n' } });
  page = program.page;
});
after(() => program[Symbol.asyncDispose]());

const folder = () => join(program.bookshelf, 'Tide');
const record = async () => JSON.parse(await readFile(join(folder(), 'book.json'), 'utf8'));
const focused = () =>
  page.evaluate<string>(
    'document.activeElement.title || document.activeElement.ariaLabel || document.activeElement.textContent',
  );

/** Waits for the page of a chapter with this title. */
const titled = (title: string) =>
  page.waitForFunction(
    (wanted) => document.querySelector<HTMLTextAreaElement>('.chapter-title')?.value === wanted,
    title,
  );

/** Presses a key until the focus is where the writer wants it. */
async function walk(key: string, to: RegExp): Promise<void> {
  const seen: string[] = [];
  for (let name = ''; !to.test(name); name = await focused()) {
    if (name) seen.push(name.slice(0, 40));
    assert.ok(seen.length < 40, `${key} does not lead to ${to}: ${seen.join(' | ')}`);
    await page.keyboard.press(key);
  }
}

test('from the keyboard alone: a part with two chapters, one renamed, the other deleted', async () => {
  const { keyboard } = page;
  const question = async (name: string, answer: string) => {
    await page.getByRole('dialog', { name }).waitFor();
    await keyboard.type(answer);
    await keyboard.press('Enter');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  };
  const fromMenu = async (item: RegExp) => {
    await keyboard.press('Enter');
    await walk('ArrowDown', item);
    await keyboard.press('Enter');
  };
  await page.locator('.hero').waitFor();
  await walk('Tab', /^Continue writing/);
  await keyboard.press('Enter');
  await page.locator('.prose:focus').waitFor();

  await keyboard.press('Escape'); // the way out of the text
  await walk('Tab', /^Chapter 1/); // the rail is one stop of Tab
  await walk('ArrowUp', /^Add to chapters/);
  await fromMenu(/^New part/);
  await question('New part', 'Ice');
  await page
    .getByTitle(/^Hide the part/)
    .or(page.getByRole('button', { name: /^Hide the part/ }))
    .first()
    .waitFor();
  await walk('ArrowDown', /^Hide the part/);
  await walk('ArrowRight', /^Part actions/);
  for (const text of ['Snow fell.', 'It thawed.']) {
    await fromMenu(/^Add chapter to this part/);
    await page.locator('.prose:focus .blank:only-child').waitFor();
    await keyboard.type(text);
    await keyboard.press('Escape');
    await walk('Tab', /^Part actions/); // it remembers where the writer was
  }

  await walk('ArrowDown', /^Chapter 2/);
  await walk('ArrowRight', /^Chapter actions/);
  await fromMenu(/^Rename/);
  await question('Rename chapter', 'First snow');
  await walk('ArrowDown', /^Chapter 3/);
  await walk('ArrowRight', /^Chapter actions/);
  await fromMenu(/^Delete chapter/);
  await page.getByRole('dialog', { name: 'Delete chapter?' }).waitFor();
  await keyboard.press('Enter');
  await titled('First snow');
  assert.match(await focused(), /^Chapter 2/, 'the focus is on a chapter, where no stray key adds one');

  const { body } = await record();
  const { title, chapters } = body[1];
  assert.deepEqual([body.length, title, chapters.length, chapters[0].title], [2, 'Ice', 1, 'First snow']);
  assert.equal(await readFile(join(folder(), chapters[0].file), 'utf8'), 'Snow fell.\n');
  assert.deepEqual(await readdir(join(folder(), 'chapters')), [basename(chapters[0].file)]);
  assert.match(chapters[0].file, /first-snow--/);
});

test('what other programs do to the book shows at once; what the writer typed is on disk before they leave', async () => {
  const book = await record();
  const [opening, part] = book.body;
  const more = { type: 'chapter', id: 'abcdef0123', title: 'From outside', file: 'chapters/outside.md' };
  await writeFile(join(folder(), more.file), 'Written elsewhere.\n');
  await writeFile(join(folder(), 'book.json'), JSON.stringify({ ...book, body: [opening, more, part] }));
  await page.getByRole('button', { name: 'From outside' }).click();
  await page.getByText('Written elsewhere.').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' And here.');
  await page.getByRole('button', { name: 'Bookshelf' }).click();
  await page.locator('.hero').waitFor();
  assert.equal(await readFile(join(folder(), more.file), 'utf8'), 'Written elsewhere. And here.\n');
});

test('words typed right after the click on a new chapter are in it', async () => {
  const { body } = await record();
  await page.locator('.hero').getByTitle('Continue writing').click();
  await page.locator('.rail-add').click();
  await page.keyboard.type('"Who is it??');
  await page.keyboard.press('Backspace');
  await page.keyboard.type('" It was a very cold\nand a very long day');
  await page
    .locator('.prose:focus')
    .getByText(/long day$/)
    .waitFor();
  assert.deepEqual(await page.locator('.prose p').allInnerTexts(), [
    '“Who is it?” It was a very cold',
    'and a very long day',
  ]);
  assert.equal((await record()).body.length, body.length + 1);
});

test('words typed while a new page is being made are on it', async () => {
  await page.getByTitle('Add to front').focus();
  await page.keyboard.press('Enter');
  await page.getByRole('menuitem', { name: 'Custom page…' }).focus();
  await page.keyboard.press('Enter');
  await page.keyboard.type('Map\nand what it is that it shows us of the river');
  await titled('Map');
  await page
    .locator('.prose:focus')
    .getByText('and what it is that it shows us of the river', { exact: true })
    .waitFor();
  assert.deepEqual(
    (await record()).front.map(({ title }: { title: string }) => title),
    ['Map'],
  );
});

test('a book without chapters is begun with Enter', async () => {
  await page.getByRole('button', { name: 'Bookshelf' }).click();
  await mkdir(join(program.bookshelf, 'Blank'));
  await writeFile(join(program.bookshelf, 'Blank/book.json'), JSON.stringify({ id: 'b1a2c3d4e5', title: 'Blank' }));
  await page.getByRole('article', { name: 'Blank' }).getByRole('button').first().click();
  await page.getByRole('button', { name: 'Add the first chapter' }).waitFor();
  await page.keyboard.type('\nDawn\n"It came."');
  await page.locator('.prose:focus').getByText('“It came.”').waitFor();
  assert.equal(await page.locator('.chapter-title').inputValue(), 'Dawn');
});

test('a fault in a screen costs no word, and the bookshelf is one step away', async () => {
  await page.keyboard.press('Enter');
  await page.keyboard.type('Written just before');
  const numbers = `Object.defineProperty(Intl.NumberFormat.prototype, 'format', `;
  await page.evaluate(`globalThis.numbers = Object.getOwnPropertyDescriptor(Intl.NumberFormat.prototype, 'format');
    ${numbers} { configurable: true, get() { throw new Error('a fault made by this test'); } })`);
  await page.keyboard.type('.'); // when what was typed before has not yet brought the fault about
  await page.getByText('This screen could not be shown').waitFor();
  await page.evaluate(`${numbers} globalThis.numbers)`);
  await page.keyboard.press('Enter');
  await page.getByRole('article', { name: 'Blank' }).getByRole('button').first().click();
  await page.locator('.prose').getByText('Written just before').waitFor();
});

test('a chapter that cannot be shown does not bar its book', async () => {
  await page.getByRole('button', { name: 'Bookshelf' }).click();
  const parse = 'DOMParser.prototype.parseFromString';
  await page.evaluate(
    `globalThis.parse = ${parse}; ${parse} = () => { throw new Error('a fault made by this test'); }`,
  );
  await page.getByRole('article', { name: 'Blank' }).getByRole('button').first().click();
  await page.getByText('“Chapter 1: Dawn” could not be shown.').waitFor();
  await page.evaluate(`${parse} = globalThis.parse`);
  await page.getByRole('button', { name: 'Dawn' }).first().click();
  await page.locator('.prose').getByText('“It came.”').waitFor();
});
