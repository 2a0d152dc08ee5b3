import assert from 'node:assert/strict';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { person } from '../main/characters/cast.ts';
import { snapshot } from '../main/library/shelf.ts';
import { checkBothSchemes } from './axe.ts';
import { chooseFor } from './bookMenu.ts';
import { startProgram } from './program.ts';

const book = (id: string, title: string, series = {}) => JSON.stringify({ id, title, ...series });
const LONG_TITLE = 'Slack Water, or What the Lock-Keepers of the Lower Tideway Told Their Children';
const program = await startProgram({
  books: {
    'Ebb/book.json': book('ebb', 'Ebb', { seriesId: 'tides', series: 'Tides', seriesNumber: '1' }),
    'Ebb/characters/oda.md': person('oda', 'Oda Lanyon', { Background: 'Born at the lock.' }, ['Oda']),
    'Ebb/notes/pov.md': 'Oda tells it.\n',
    'Flow/book.json': book('flow', 'Flow', { seriesId: 'tides', series: 'Tides' }),
    'Flow/characters/oda.md': person('oda', 'Oda', { Background: 'Came with the dredgers.' }),
    'Flow/characters/ruan.md': person('ruan', 'Ruan'),
    'Slack/book.json': book('slack', LONG_TITLE, { seriesId: 'tides', series: 'Tides' }),
    '_Series/Tides/series.json': {
      ...{ id: 'tides', name: 'Tides', sharedCharacters: false },
      books: ['Ebb', 'Flow', LONG_TITLE].map((title) => ({ id: title.split(' ')[0]!.toLowerCase(), title })),
    },
  },
});
after(() => program[Symbol.asyncDispose]());
const { page } = program;
const file = (name: string) => readFileSync(join(program.bookshelf, name), 'utf8');
const dialog = (name: string | RegExp) => page.getByRole('dialog', { name, exact: true });
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/** From the menu of a book, on its card or at the top of the shelf. */
const openCharacters = (title: string) =>
  chooseFor(page.locator(':is(.hero, .book-card)').filter({ hasText: title }).last(), /^Characters/);

test('a series begins to share its characters; of a book whose review is cancelled nothing changes', async () => {
  const before = await snapshot(join(program.bookshelf, 'Flow'));
  await button('Series').click();
  await checkBothSchemes(page, '.modal');
  await button('Share characters…').click();
  await dialog('Share characters across Tides?').getByRole('button', { name: 'Share characters' }).click();

  const first = dialog('Merge “Ebb” into Tides');
  await first.getByText('New to the series: Oda Lanyon').waitFor();
  await first.getByText('Added to the series’ notes: POV').waitFor();
  await first.getByRole('button', { name: 'Merge' }).click();
  await page.getByText('"Ebb" joined Tides: 0 merged, 1 added.').waitFor();
  assert.match(file('_Series/Tides/characters/oda-lanyon.md'), /Born at the lock\./);

  const second = dialog('Merge “Flow” into Tides');
  await second.getByText('Oda may be Oda Lanyon in the series (by another name)').waitFor();
  await second.getByText('Came with the dredgers.').waitFor();
  await checkBothSchemes(page, '.modal');
  await second.getByRole('button', { name: 'Cancel' }).click();
  await dialog('Series').getByText('The books share one set of characters.').waitFor();
  assert.deepEqual(await snapshot(join(program.bookshelf, 'Flow')), before);
  await button('Done').click();
});

test('what the writer decides about two entries holds when they are merged', async () => {
  await button('Series').click();
  await button('Merge characters…').click();
  const review = dialog('Merge “Flow” into Tides');
  await review.getByRole('combobox', { name: 'Background of Oda' }).selectOption('Keep both');
  await review.getByRole('button', { name: 'Merge' }).click();
  await page.getByText('"Flow" joined Tides: 1 merged, 1 added.').waitFor();
  assert.match(file('_Series/Tides/characters/oda-lanyon.md'), /Born at the lock\.\s+Came with the dredgers\./);
  await button('Done').click();
});

test('a number is saved when its field is left, even by closing the dialog; one that is none is refused', async () => {
  await button('Series').click();
  const number = page.getByRole('textbox', { name: 'Number of Ebb in the series' });
  await number.fill('two');
  await number.press('Enter');
  await page.getByText('The number in the series must be a number, such as 2 or 2.5.').waitFor();
  await assert.doesNotReject(
    page.waitForFunction((box) => (box as HTMLInputElement).value === '1', await number.elementHandle()),
  );
  await number.fill('2.5');
  await page.keyboard.press('Escape');
  await dialog('Series').waitFor({ state: 'detached' });
  assert.equal(JSON.parse(file('Ebb/book.json')).seriesNumber, '2.5');
});

test('a long title in the list of books leaves the button beside it in its place', async () => {
  await button('Series').waitFor();
  await openCharacters('Ebb');
  await button(/^Oda Lanyon/).click();
  const titles = page.getByRole('combobox', { name: 'Show book' });
  await titles.selectOption({ label: `Up to ${LONG_TITLE}` });
  await button('New').click();
  await dialog('New character').getByRole('button', { name: 'Cancel' }).click();
  await titles.selectOption('All books');
  await button('Bookshelf').click();
});

test('an entry that another program renames while it is typed in stays open, with every word', async () => {
  await button('Series').waitFor();
  await openCharacters('Ebb');
  await button(/^Oda Lanyon/).click();
  const background = page.getByRole('textbox', { name: 'Background' });
  await background.press('Control+End');
  await page.keyboard.type(' She sings');
  const entry = join(program.bookshelf, '_Series/Tides/characters/oda-lanyon.md');
  renameSync(entry, entry.replace('oda-lanyon', 'oda'));
  await page.keyboard.type(' at night.');
  await page
    .getByRole('button', { name: /^Oda Lanyon/ })
    .nth(1)
    .waitFor();
  await page.keyboard.type(' Badly.');
  await page.getByText('Saved', { exact: true }).waitFor();
  assert.match(file('_Series/Tides/characters/oda-lanyon.md'), /She sings at night\. Badly\./);
});

test('a series whose record is damaged says so where its books and its characters are looked for', async () => {
  await button('Bookshelf').click();
  const record = file('_Series/Tides/series.json');
  writeFileSync(join(program.bookshelf, '_Series/Tides/series.json'), record.slice(0, 40));
  await button('Series').click();
  await dialog('Series').getByText('series.json in "Tides" is not valid JSON').waitFor();
  await dialog('Series').getByRole('button', { name: 'Done' }).click();
  await openCharacters('Ebb');
  await page.getByRole('alert').getByText('series.json in "Tides" is not valid JSON').waitFor();
  writeFileSync(join(program.bookshelf, '_Series/Tides/series.json'), JSON.stringify(JSON.parse(record)));
  await button(/^Oda Lanyon/)
    .first()
    .waitFor();
});
