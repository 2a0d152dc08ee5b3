import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startProgram } from './program.ts';

test('the menu bar is worked from the keyboard alone, and its keys from anywhere', async () => {
  await using program = await startProgram({ books: { 'Tide/One.md': 'The sea.' } });
  const { page } = program;
  const { keyboard } = page;
  const title = (name: string) => page.getByRole('menubar').getByRole('menuitem', { name });
  const item = (name: string | RegExp) => page.getByRole('menu').getByRole('menuitem', { name });
  const filter = page.getByRole('searchbox').or(page.locator('input')).first();
  await filter.click();
  await keyboard.type('tide');

  await keyboard.press('Alt');
  await title('File').waitFor();
  await keyboard.press('ArrowRight');
  await keyboard.press('ArrowDown');
  await item('Select all').waitFor();
  await keyboard.press('ArrowLeft');
  assert.equal(await item(/^Export…/).isDisabled(), true, 'no book is open');
  assert.equal(await item('Bookshelf').isDisabled(), true, 'it is shown already');
  await keyboard.press('Escape');
  await item('Bookshelf').waitFor({ state: 'detached' });
  await keyboard.press('Escape');
  await title('File').waitFor({ state: 'detached' });
  assert.equal(await filter.evaluate((field) => field === document.activeElement), true, 'the focus is back');

  await keyboard.press('Alt+e');
  await item('Select all').click();
  await title('Edit').waitFor({ state: 'detached' });
  await keyboard.type('ebb');
  assert.equal(await filter.inputValue(), 'ebb', 'the whole text was selected');

  await page.keyboard.press('F1');
  await keyboard.press('Control+n');
  await page.getByRole('dialog').waitFor();
  await keyboard.press('Control+,');
  assert.equal(await page.getByRole('dialog').count(), 1, 'keys of the File menu wait while a dialog is open');
  assert.deepEqual(
    (await program.desktopRecord()).map((entry) => entry.kind === 'link' && entry.target),
    ['https://ostrander.example/marrowleaf/manual'],
  );
});

test('a right click offers what can be done with the text there, and does it', async () => {
  await using program = await startProgram();
  const { page } = program;
  const choose = (name: string) => page.getByRole('menu').getByRole('menuitem', { name }).click();
  const [filter] = await page.locator('input').all();
  assert.ok(filter);
  await filter.fill('tide');
  await filter.click({ button: 'right' });
  await choose('Select all');
  await filter.click({ button: 'right' });
  await choose('Cut');
  await page.waitForFunction((field) => (field as HTMLInputElement).value === '', await filter.elementHandle());
  await filter.click({ button: 'right' });
  await choose('Paste');
  await page.waitForFunction((field) => (field as HTMLInputElement).value === 'tide', await filter.elementHandle());
  await page.getByRole('button', { name: 'New book' }).first().click({ button: 'right' });
  assert.equal(await page.getByRole('menu').count(), 0);
});
