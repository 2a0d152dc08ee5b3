import assert from 'node:assert/strict';
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import { checkAccess } from './axe.ts';
import { type Program, startProgram } from './program.ts';

const DIARY = 'Monday, January 3, 1974\n\nMonday\n\nSnow.\n\nTuesday, January 4, 1974\n\nThaw.\n';

let program: Program;
let page: Page;
before(async () => {
  program = await startProgram({
    books: { 'Tide/Low Water.md': 'One.\n\n\\* \\* \\*\n\nTwo.\n', 'Tide/Winter.md': DIARY },
  });
  page = program.page;
  await page.getByRole('button', { name: 'Continue writing' }).click();
  await page.getByLabel('Chapter text').waitFor();
});
after(() => program[Symbol.asyncDispose]());

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const openFromMenu = async (name: RegExp) => {
  await button('More').click();
  await page.getByRole('menuitem', { name }).click();
};
const chapters = () =>
  Object.fromEntries(
    globSync('Tide/**/*.md', { cwd: program.bookshelf, exclude: ['**/.*/**'] }).map((file) => [
      file,
      readFileSync(join(program.bookshelf, file), 'utf8'),
    ]),
  );

test('scene breaks are converted there and back, in the open chapter too, and leave no trace', async () => {
  const before = chapters();
  await openFromMenu(/scene breaks/);
  await checkAccess(page, '.fix-up');
  await button('Convert 1 escaped → standard').click();
  await button('Convert 1').click();
  await page.getByText('Converted 1 scene break in 1 chapter.').waitFor();
  assert.ok(Object.values(chapters()).includes('One.\n\n* * *\n\nTwo.\n'));
  await button('Convert 1 standard → escaped').click();
  await button('Convert 1').click();
  await button('Convert 1 escaped → standard').waitFor();
  assert.deepEqual(chapters(), before);
  await button('Close').last().click();
});

test('the dates of a diary become subheadings; the text as it was is in the book’s backups', async () => {
  await openFromMenu(/Diary dates/);
  await page.getByLabel(/Also remove the day line/).click();
  await checkAccess(page, '.fix-up');
  await button('Make 2 dates subheadings').click();
  await button('Make 2 subheadings').click();
  await page.getByText('2 subheadings made, 1 repeated day line removed in 1 chapter.').waitFor();
  const texts = Object.values(chapters());
  assert.ok(texts.includes('## Monday, January 3, 1974\n\nSnow.\n\n## Tuesday, January 4, 1974\n\nThaw.\n'));
  const [copy] = globSync('Tide/.backups/**/*.md', { cwd: program.bookshelf });
  assert.equal(readFileSync(join(program.bookshelf, copy!), 'utf8'), DIARY);
});
