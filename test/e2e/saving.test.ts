import assert from 'node:assert/strict';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { startProgram } from './program.ts';

const SCENE = 'It was late.\n\n* * *\n';
const program = await startProgram({ books: { 'Tide/01 Ebb.md': 'Before.\n', 'Tide/02 Flood.md': SCENE } });
after(() => program[Symbol.asyncDispose]());
const { page } = program;
const book = join(program.bookshelf, 'Tide');
const text = page.getByRole('textbox', { name: 'Chapter text' });

const ebb = join(book, '01 Ebb.md');
const flood = join(book, '02 Flood.md');

test('what another program wrote stays until the writer chooses, and after that in a copy', async () => {
  await page.getByRole('button', { name: 'Continue writing' }).last().click();
  await text.getByText('Before.').click();
  await page.keyboard.type('MINE');
  await writeFile(ebb, 'THEIRS');
  const keepMine = page.getByRole('button', { name: 'Keep my version' });
  await keepMine.waitFor();
  assert.equal(await readFile(ebb, 'utf8'), 'THEIRS');

  await keepMine.click();
  await page.getByText(/^Saved \d/).waitFor();
  assert.match(await readFile(ebb, 'utf8'), /MINE/);
  const versions = join(book, '.versions');
  const copies = (await readdir(versions)).filter((name) => name.endsWith('.md'));
  const kept = await Promise.all(copies.map((name) => readFile(join(versions, name), 'utf8')));
  assert.ok(kept.includes('THEIRS\n'), kept.join());
});

test('Ctrl+S brings a deleted chapter back', async () => {
  const before = await readFile(ebb, 'utf8');
  await rm(ebb);
  await text.click();
  await page.keyboard.press('Control+s');
  await page.getByText(/^Saved \d/).waitFor();
  for (let now = ''; now !== before; ) now = await readFile(ebb, 'utf8').catch(() => '');
});

test('a look into a chapter is no edit: a change from outside comes in without a question', async () => {
  await page.locator('.rail').getByRole('button', { name: /Flood/ }).first().click();
  await text.locator('hr').waitFor();
  await text.getByText('It was late.').click();
  await text.locator('hr').click();
  await writeFile(flood, 'It was early.\n\n* * *\n');
  await text.getByText('It was early.').waitFor();
  assert.equal(await page.getByRole('alert').count(), 0);
  assert.equal(await page.getByText('Unsaved changes').count(), 0);
});

test('a title that could not be stored is stored when the writer leaves it again', async () => {
  const record = join(book, 'book.json');
  const whole = await readFile(record, 'utf8');
  const title = page.getByRole('textbox', { name: 'Chapter title' });
  await writeFile(record, '{');
  await title.fill('Spring tide');
  await title.press('Enter');
  await page.locator('.notice.error').first().waitFor();
  await writeFile(record, whole);
  await title.focus();
  await title.press('Enter');
  // Windows replaces no file while it is read.
  while (!(await readFile(record, 'utf8')).includes('Spring tide')) await sleep(20);
});

test('the first letters after a title are in the text, however soon they come', async () => {
  const title = page.getByRole('textbox', { name: 'Chapter title' });
  await title.fill('Landfall');
  await page.keyboard.type('\nThey saw it. ');
  assert.match(await text.innerText(), /^They saw it\. /);
  assert.equal(await title.inputValue(), 'Landfall');
});

test('what is typed on in a title while it is stored stays there', async () => {
  const title = page.getByRole('textbox', { name: 'Chapter title' });
  for (const [stored, more] of [
    ['Low', ' '],
    ['Low tide', ' in May'],
  ] as const) {
    await title.fill(stored);
    await title.press('Control+s');
    await page.keyboard.type(more);
    await page.locator('.tab-row.current').getByText(stored, { exact: true }).waitFor();
    assert.equal(await title.inputValue(), stored + more);
  }
});

test('whoever types on in a title while another chapter is on its way stays there', async () => {
  const title = page.getByRole('textbox', { name: 'Chapter title' });
  await title.fill('Slack');
  await title.evaluate((field: HTMLTextAreaElement) => {
    document.querySelector<HTMLElement>('.tab-row:not(.current) button')!.click();
    field.focus();
    document.execCommand('insertText', false, ' water');
  });
  await page.keyboard.type(' in May\n');
  await page.locator('.tab-row.current').getByText('Slack water in May', { exact: true }).waitFor();
});
