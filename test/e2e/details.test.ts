import assert from 'node:assert/strict';
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, before, beforeEach, test } from 'node:test';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { THEMES } from '../../src/shared/themes/index.ts';
import { checkAccess, showScheme } from './axe.ts';
import { type Program, startProgram } from './program.ts';

const RECORD = {
  id: '0123456789',
  title: 'Tide',
  publisher: 'Ebb',
  isbns: [{ type: 'pdf', custom: '', value: '978-0-306-40615-8' }],
  fictionStatement: { enabled: true, text: '' },
  body: [{ type: 'chapter', id: 'aaaaaaaaaa', title: 'One', file: 'chapters/one.md' }],
};

let program: Program;
let page: Page;
before(async () => {
  program = await startProgram({
    books: {
      'Tide/book.json': JSON.stringify(RECORD),
      'Tide/chapters/one.md': 'The weir froze.[^1]\n\n[^1]: In 1911.\n',
    },
  });
  page = program.page;
});
after(() => program[Symbol.asyncDispose]());

const dialog = () => page.getByRole('dialog', { name: 'Book details' });
const field = (name: string) => dialog().getByLabel(name, { exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const tab = (name: string) => dialog().getByRole('tab', { name, exact: true });
/** The book's record, whatever its folder is called by now. */
const recordFile = () => globSync(join(program.bookshelf, '*/book.json'))[0]!;
const record = () => JSON.parse(readFileSync(recordFile(), 'utf8'));
/** What another program does to the book's record. */
const changeOutside = (details: object) => writeFileSync(recordFile(), JSON.stringify({ ...record(), ...details }));
const save = async () => {
  await button('Save details').click();
  await dialog().waitFor({ state: 'detached' });
};

beforeEach(async () => {
  const isLoaded = page.waitForEvent('load');
  await program.invoke('app:reload').catch(() => {}); // its answer may not outlive the page
  await isLoaded; // or the dialog would open on the page that is about to go
  await button('Details').click();
  await tab('Book').waitFor();
});

test('what another program changes meanwhile is taken in, and both changes are saved', async () => {
  await field('Subtitle').fill('A novel of the fens');
  changeOutside({ publisher: 'Flood' });
  await dialog().getByText('Publisher was just changed outside Marrowleaf').waitFor();
  assert.equal(await field('Publisher').inputValue(), 'Flood');
  await save();
  const { subtitle, publisher } = record();
  assert.deepEqual([subtitle, publisher], ['A novel of the fens', 'Flood']);
});

test('a detail changed in two places is not written before the writer has chosen', async () => {
  await field('Subtitle').fill('Mine');
  const place = await field('Subtitle').boundingBox();
  changeOutside({ subtitle: 'Theirs' });
  await dialog().getByText('Subtitle: yours “Mine” · other “Theirs”').waitFor();
  assert.deepEqual(await field('Subtitle').boundingBox(), place);
  await button('Save details').click();
  await dialog().getByText('Choose which version to keep').waitFor();
  assert.equal(record().subtitle, 'Theirs');
  await button('Keep my version').click();
  await save();
  assert.equal(record().subtitle, 'Mine');
});

test('every tab saves what it shows', async () => {
  await tab('Copyright page').click();
  await field('Copyright year').fill('2025');
  await dialog().getByText('Copyright © 2025').waitFor();
  await button('Add author or contributor').click();
  await page.keyboard.press('Tab');
  await page.keyboard.type('Tom Ashdown');
  await field('Role').selectOption('Translator');
  await dialog().getByText('Translated by Tom Ashdown').waitFor();

  await tab('Citations and notes').click();
  await dialog().getByText('This book has 1 note in its chapters.').waitFor();
  await dialog().getByLabel('Use notes').check();
  await dialog().getByRole('combobox', { name: 'Markers', exact: true }).selectOption('a, b, c');

  await tab('Picture captions').click();
  const size = dialog().getByRole('spinbutton', { name: 'Size' });
  await size.fill('30');
  await page.keyboard.press('Tab');
  assert.equal(await size.inputValue(), '24');
  await button('Left').click();
  await page.waitForFunction(() => [...document.fonts].some((face) => face.family.includes('ml-EBGaramond')));

  await tab('Book').click();
  await field('Title').fill('Low Tide');
  await save();
  const { copyrightYear, contributors, references, captionStyle } = record();
  assert.deepEqual([copyrightYear, references.notes, references.noteMarkers], ['2025', true, 'letters']);
  assert.deepEqual(contributors, [{ role: 'translator', custom: '', name: 'Tom Ashdown' }]);
  assert.deepEqual([captionStyle.size, captionStyle.align], [24, 'left']);
  await page.getByRole('heading', { name: 'Low Tide' }).waitFor();
});

test('the File menu opens it over the open book, which then shows what was saved', async () => {
  await button('Cancel').click();
  await button('Continue writing').click();
  await page.getByLabel('Chapter text').waitFor();
  await page.keyboard.press('Alt+f');
  await page.getByRole('menuitem', { name: 'Book details…' }).click();
  await field('Author name').fill('Edda Farrow');
  await save();
  await page.getByText('by Edda Farrow').waitFor();
});

test('a cover is stored at once and leaves the form alone', async () => {
  const picture = join(program.documents, 'cover.png');
  await sharp({ create: { width: 400, height: 600, channels: 3, background: 'teal' } }).toFile(picture);
  await program.answerDialog(picture);
  await field('Subtitle').fill('Half typed');
  await button('Add cover…').click();
  await dialog()
    .getByRole('img', { name: /^Cover of / })
    .waitFor();
  assert.equal(await field('Subtitle').inputValue(), 'Half typed');
  await button('Remove').click();
  await button('Add cover…').waitFor();
  await button('Cancel').click(); // or what was half typed would wait for the next dialog
});

test('everything can be done from the keyboard, and the focus goes back to where it was', async () => {
  const focused = () => page.evaluate('document.activeElement.textContent');
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
  assert.equal(await focused(), 'Details');
  await page.keyboard.press('Enter');
  await tab('Book').waitFor();
  for (const key of ['Tab', 'Tab', 'Tab']) await page.keyboard.press(key);
  await page.keyboard.type('High Tide'); // the title was selected as the focus came to it
  await page.keyboard.press('Escape');
  assert.equal(await focused(), 'Keep editing');
  await page.keyboard.press('Enter');
  assert.equal(await field('Title').inputValue(), 'High Tide');
  for (const key of ['Shift+Tab', 'ArrowRight', 'Shift+Tab', 'Shift+Tab']) await page.keyboard.press(key);
  assert.equal(await focused(), 'Save details');
  await page.keyboard.press('Enter');
  await dialog().waitFor({ state: 'detached' });
  assert.equal(record().title, 'High Tide');
  assert.equal(await focused(), 'Details');
});

test('what was not saved when the window closed is back in the dialog, and only there', async () => {
  await field('Subtitle').fill('A novel of the fens, in five tides');
  const before = record();
  // A page that crashes keeps nothing on its way out.
  while (!(await page.evaluate(`Object.values(localStorage).join().includes('in five tides')`)));
  await program.restart();
  page = program.page;
  changeOutside({ publisher: 'Neap' });
  await button('Details').click();
  await dialog().getByText('Publisher was just changed').waitFor();
  assert.equal(await field('Subtitle').inputValue(), 'A novel of the fens, in five tides');
  assert.equal(record().subtitle, before.subtitle);
  await button('Cancel').click();
  await button('Details').click();
  assert.equal(await field('Subtitle').inputValue(), before.subtitle);
});

test('it can be used by everyone, in every colour scheme', async () => {
  for (const scheme of ['contrast', 'midnight']) {
    await showScheme(page, scheme);
    for (const name of ['Book', 'Picture captions', 'Citations and notes', 'Copyright page']) {
      await tab(name).click();
      await checkAccess(page, '.modal');
    }
  }
  for (const { id } of THEMES) {
    await showScheme(page, id);
    await checkAccess(page, '.modal', ['color-contrast']);
  }
});
