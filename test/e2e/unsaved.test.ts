import assert from 'node:assert/strict';
import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { startProgram } from './program.ts';

const program = await startProgram({
  books: { 'Tide/01 Ebb.md': 'At first.\n', 'Tide/02 Flood.md': 'It rose.\n' },
  env: { NODE_OPTIONS: '--import=./test/e2e/fullDisk.ts' },
});
const ebb = join(program.bookshelf, 'Tide/01 Ebb.md');
const full = join(program.documents, 'full');
after(async () => {
  await rm(full, { force: true });
  await program[Symbol.asyncDispose]();
});

const text = () => program.page.getByRole('textbox', { name: 'Chapter text' });
const notice = (words: string | RegExp) => program.page.locator('.notice').filter({ hasText: words });
const button = (name: string) => program.page.getByRole('button', { name });
const openBook = async () => {
  await button('Continue writing').last().click();
  await text().waitFor();
};
const openChapter = (name: string) => program.page.locator('.rail').getByRole('button', { name }).first().click();
const type = async (words: string) => {
  await text().locator('p').first().click();
  await program.page.keyboard.press('End');
  await program.page.keyboard.type(words);
};
const isOnDisk = async (words: string) => {
  while (!(await readFile(ebb, 'utf8')).includes(words)) await sleep(50);
};

test('a text that is kept nowhere holds the window open until the writer answers, its chapter open or left', async () => {
  await openBook();
  await writeFile(full, '');
  await type(' Then more.');
  await openChapter('Flood');
  await text().getByText('It rose.').waitFor();
  await program.page.close({ runBeforeUnload: true });
  await button('Close and lose it').waitFor();
  await sleep(6000); // longer than a window without an answer stays
  await button('Stay').click();

  await openChapter('Ebb');
  await text().getByText('At first. Then more.').waitFor();
  await program.page.getByRole('textbox', { name: 'Chapter title' }).fill('Low water');
  await program.page.keyboard.press('Control+r');
  await button('Reload and lose it').waitFor();
  await program.page.getByText('the title “Low water”').waitFor();
  await button('Stay').click();
  await notice('Copy text').waitFor();
  await rm(full);
  await isOnDisk('Then more.');
  await program.page.keyboard.press('Control+s');
  await program.page.locator('.tab-row.current').getByText('Low water').waitFor();
  await notice(/./).waitFor({ state: 'detached' });
});

test('a text that could only be kept as the window closed is told of when its book opens, until that is dismissed', async () => {
  await type(' MINE.');
  await writeFile(ebb, 'THEIRS.\n');
  await button('Keep my version').waitFor();
  await program.restart();
  await openBook();
  await text().getByText('THEIRS.').waitFor();
  const told = notice('your last edits in Chapter 1: Low water could not be saved');
  const [, path] = /kept in the book folder: (.+\.md)/.exec(await told.innerText())!;
  assert.match(await readFile(join(program.bookshelf, 'Tide', path!), 'utf8'), /Then more\. MINE\./);

  await program.close(); // or a text would be kept that the window shows and no file has
  await rename(join(program.bookshelf, 'Tide'), join(program.documents, 'Tide'));
  await program.start();
  await notice('Chapter 1: Low water of “Tide” could not be saved').getByRole('button', { name: 'Dismiss' }).click();
  await rename(join(program.documents, 'Tide'), join(program.bookshelf, 'Tide'));
  await program.restart();
  await openBook();
  await openChapter('Flood');
  await text().getByText('It rose.').waitFor();
  assert.equal(await notice(/could not be saved/).count(), 0);
});

test('a text that is typed over right before the window closes is found where the book takes no copies', async () => {
  const flood = join(program.bookshelf, 'Tide/02 Flood.md');
  await writeFile(flood, `${'It fell. '.repeat(30)}\n`);
  await text().getByText('It fell.').click();
  await rm(join(program.bookshelf, 'Tide/.versions'), { recursive: true });
  await writeFile(join(program.bookshelf, 'Tide/.versions'), 'in the way');
  await program.page.keyboard.press('Control+a');
  await program.page.keyboard.type('x');
  await program.restart();
  assert.equal(await readFile(flood, 'utf8'), 'x\n');
  const told = notice('copies of what you wrote before');
  const [, folder] = /own folder: (.+)/.exec(await told.innerText())!;
  const copies = (await readdir(folder!)).map((name) => readFile(join(folder!, name), 'utf8'));
  assert.match((await Promise.all(copies)).join(), /It fell\. It fell\./);
  await told.getByRole('button', { name: 'Dismiss' }).click();
});
