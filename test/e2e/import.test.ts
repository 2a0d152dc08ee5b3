import assert from 'node:assert/strict';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import sharp from 'sharp';
import { epub } from '../main/import/packed.ts';
import { snapshot } from '../main/library/shelf.ts';
import { checkAccess, showScheme } from './axe.ts';
import { chooseFor } from './bookMenu.ts';
import { startProgram } from './program.ts';

const picture = await sharp({ create: { width: 400, height: 600, channels: 3, background: 'teal' } })
  .png()
  .toBuffer();
const manuscript = [
  ...['# Contents', '![The survey](map.png)', '# Part One: The House at the Weir'],
  ...['# Chapter 1: Oda Comes Home', 'The bus put her down at the bridge.', '![](map.png)', '*The bridge*'],
  ...['# Chapter 2: The Ledger', ...[3, 4, 5, 6, 7].flatMap((day) => [`March ${day}, 1974`, 'Rain.'])],
].join('\n\n');

const program = await startProgram({
  env: { NODE_OPTIONS: '--import=./test/e2e/fullDisk.ts' },
  books: {
    ...Object.fromEntries(['A', 'B', 'C', 'D'].map((name) => [`${name}/01 One.md`, `The old ${name}.\n`])),
    'Weir/chapters/one.md': 'The old weir.\n',
    'Weir/cover.jpg': picture,
    'Weir/book.json': { id: '0123456789', title: 'Weir', cover: 'cover.jpg' },
  },
  files: {
    'in/Low Water.md': manuscript,
    'in/map.png': picture,
    'in/New.txt': 'The new text.\n',
    'in/Heron.epub': await epub(
      { one: '<h1>Chapter 1</h1><p>She stands on one leg.</p>' },
      {
        metadata: '<dc:title>The Heron</dc:title><meta name="cover" content="c"/>',
        manifest: '<item id="c" href="c.png" media-type="image/png"/>',
        files: { 'OPS/c.png': picture },
      },
    ),
  },
});
after(() => program[Symbol.asyncDispose]());
const { page, bookshelf } = program;

const review = page.getByRole('dialog', { name: /^Import “/ });
const conflict = page.getByRole('dialog', { name: 'A book with this name already exists' });
const notice = (text: string | RegExp) => page.locator('.notice').getByText(text);
const importFile = async (name: string) => {
  await program.answerDialog(join(program.documents, 'in', name));
  await page.getByRole('button', { name: 'Import manuscript' }).click();
  await review.waitFor();
};
const importBook = () => review.getByRole('button', { name: 'Import book' }).click();
/** Waits until the new book is open, and goes back to the bookshelf. */
const leaveBook = () => page.getByRole('button', { name: 'Bookshelf' }).click();

test('the keyboard alone brings a manuscript in, puts right what was found, and opens the new book', async () => {
  const { keyboard } = page;
  const pressAt = async (name: string | RegExp) => {
    await page.getByRole('button', { name }).focus();
    await keyboard.press('Enter');
  };
  await program.answerDialog(join(program.documents, 'in/Low Water.md'));
  await pressAt('Import manuscript');
  await review.waitFor();
  await keyboard.press('Control+A');
  await keyboard.type('Letters');
  await pressAt('Import it as front matter');
  await review.getByRole('combobox', { name: 'Import as' }).nth(3).focus();
  await keyboard.type('Chapter, n');
  await keyboard.press('Tab');
  await keyboard.press('Control+A');
  await keyboard.type('Rain');
  await pressAt('Import book');
  await notice('Imported "Letters" with 3 sections and 2 pictures.').waitFor();
  await page.locator('.prose').waitFor();

  const { front, body } = JSON.parse(await readFile(join(bookshelf, 'Letters/book.json'), 'utf8'));
  assert.equal(front[0].title, 'Contents');
  const [home, rain] = body[0].chapters;
  assert.partialDeepStrictEqual([home, rain], [{ title: 'Oda Comes Home' }, { title: 'Rain', unnumbered: true }]);
  const textOf = ({ file }: { file: string }) => readFile(join(bookshelf, 'Letters', file), 'utf8');
  assert.match(await textOf(home), /^The bus put her down at the bridge\.\n\n!\[The bridge\]\(images\/map-/);
  assert.match(await textOf(rain), /^## March 3, 1974\n\nRain\.\n\n## March 4/);
  await leaveBook();
});

test('an e-book brings its cover', async () => {
  await importFile('Heron.epub');
  await importBook();
  await notice('Imported "The Heron" with 1 section and its cover.').waitFor();
  assert.ok((await readdir(join(bookshelf, 'The Heron'))).includes('cover.jpg'));
  await leaveBook();
});

test('whatever the writer answers to a taken title, the old book is kept whole', async () => {
  const bin = join(program.documents, '.userdata/desktop/trash');
  const answers: [taken: string, answer: RegExp, oldBook: string, newTitle: string][] = [
    ['A', /^Overwrite/, join(bin, 'A'), 'A'],
    ['B', /^Archive/, join(bookshelf, '_Archive/B'), 'B'],
    ['C', /^Rename the new/, join(bookshelf, 'C'), 'C (Imported)'],
    ['D', /^Rename the existing/, join(bookshelf, 'D (Old)'), 'D'],
  ];
  for (const [taken, answer, oldBook, newTitle] of answers) {
    await importFile('New.txt');
    await review.getByLabel('Book title').fill(taken);
    await importBook();
    await conflict.getByRole('radio', { name: answer }).check();
    await conflict.getByRole('button', { name: 'Continue import' }).click();
    await notice(`Imported "${newTitle}" with 1 section.`).waitFor();
    assert.equal((await snapshot(oldBook))['01 One.md'], `The old ${taken}.\n`);
    await leaveBook();
  }
});

test('a revised manuscript takes the place of the old one, which the Archive keeps', async () => {
  const [folder, full] = [join(bookshelf, 'Weir'), join(program.documents, 'full')];
  const step = (name: string | RegExp) => page.getByRole('dialog', { name });
  const next = async (name: string | RegExp) => {
    await step(name).waitFor();
    await checkAccess(page, '.modal');
    await step(name).getByRole('button', { name: 'Continue' }).click();
  };
  await program.answerDialog(join(program.documents, 'in/New.txt'));
  await chooseFor(page.locator('article[aria-label="Weir"]'), 'Import and replace manuscript…');
  await step('Import and replace manuscript').getByText('A different title').waitFor();
  await next('Import and replace manuscript');
  await next(/^Check the chapters/);
  await step(/^Keep the current/)
    .getByRole('checkbox', { name: /Word file/ })
    .check();
  await next(/^Keep the current/);
  await program.answerDialog(join(program.documents, 'Backup.docx'));
  await step('Back up the current manuscript').getByRole('button', { name: 'Export…' }).click();

  const details = step('Check the book details');
  const replace = details.getByRole('button', { name: 'Replace manuscript' });
  await replace.waitFor();
  const before = await snapshot(folder);
  await writeFile(full, '');
  await replace.click();
  await details.getByText(/Nothing was changed\.$/).waitFor();
  await rm(full);
  assert.deepEqual(await snapshot(folder), before);
  await replace.click();
  await notice(/^“Weir” has its new manuscript: 1 section\./).waitFor();

  const archive = await readdir(join(bookshelf, '_Archive'));
  const copy = await snapshot(join(bookshelf, '_Archive', archive.find((name) => name.startsWith('Weir (before'))!));
  const now = await snapshot(folder);
  assert.equal(copy['chapters/one.md'], before['chapters/one.md']);
  assert.equal(copy['cover.jpg'], before['cover.jpg']);
  assert.equal(now['cover.jpg'], before['cover.jpg']);
  assert.equal(JSON.parse(await readFile(join(folder, 'book.json'), 'utf8')).id, '0123456789');
  assert.ok(Object.values(now).includes('The new text.\n'));
});

test('everyone can use the review, in a dark scheme, too', async () => {
  await importFile('Low Water.md');
  await review.getByRole('button', { name: 'Preview and choose' }).click();
  for (const scheme of ['marrowleaf', 'lamplight']) {
    await showScheme(page, scheme);
    await checkAccess(page, '.modal');
  }
  await review.getByLabel('Book title').fill('B');
  await importBook();
  await conflict.waitFor();
  await checkAccess(page, '.modal');
  await conflict.getByRole('button', { name: 'Back' }).click();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Discard changes' }).click();
  await review.waitFor({ state: 'detached' });
});
