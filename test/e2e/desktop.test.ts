import assert from 'node:assert/strict';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { menuTemplate } from '../../src/shared/app/menu.ts';
import { checkAccess } from './axe.ts';
import { startProgram } from './program.ts';

const program = await startProgram({ books: { 'Tide/One.md': 'The sea.' } });
after(() => program[Symbol.asyncDispose]());
const { page } = program;

/** Menu items are carried out by the main process, a moment after the menu has closed. */
const allSelected = () =>
  page.waitForFunction(() => {
    const { value, selectionStart, selectionEnd } = document.activeElement as HTMLInputElement;
    return value && selectionStart === 0 && selectionEnd === value.length;
  });

test('the menu bar is worked from the keyboard alone, and its keys from anywhere', async () => {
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
  await checkAccess(page, '.menubar, .menu');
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
  await allSelected();
  await keyboard.type('ebb');
  assert.equal(await filter.inputValue(), 'ebb');

  await page.keyboard.press('F1');
  while (!(await program.desktopRecord()).length) await sleep(20);
  await keyboard.press('Control+n');
  await page.getByRole('dialog').waitFor();
  await keyboard.press('Control+,');
  assert.equal(await page.getByRole('dialog').count(), 1, 'keys of the File menu wait while a dialog is open');
  assert.deepEqual(
    (await program.desktopRecord()).map((entry) => entry.kind === 'link' && entry.target),
    ['https://ostrander.example/marrowleaf/manual'],
  );
});

test('what the menus offer to read or set opens', async () => {
  await page.keyboard.press('Escape');
  for (const { label: menu, items } of menuTemplate(true))
    for (const item of items) {
      if (item === 'separator') continue;
      const { action, label: name } = item;
      const opens = 'settingsTab' in action || ('event' in action && action.event !== 'update:checkNow');
      if (!opens) continue;
      await page.keyboard.press(`Alt+${menu[1]!}`);
      await page.getByRole('menu').getByRole('menuitem', { name }).click();
      await page.getByRole('dialog').waitFor();
      await page.keyboard.press('Escape');
      await page.getByRole('dialog').waitFor({ state: 'detached' });
    }
});

test('the View menu zooms as its keys do', async () => {
  await page.keyboard.press('Escape');
  const zooms = [
    ['Zoom in', 110],
    ['Zoom out', 100],
    ['Zoom out', 90],
    ['Reset zoom', 100],
  ] as const;
  await page.evaluate(() =>
    addEventListener('resize', () => {
      document.body.dataset.zoom = `${Math.round(devicePixelRatio * 100)}`;
    }),
  );
  for (const [name, scale] of zooms) {
    await page.keyboard.press('Alt+v');
    await page.getByRole('menu').getByRole('menuitem', { name }).click();
    await page.locator(`body[data-zoom="${scale}"]`).waitFor(); // a page that changes its size closes its menus
  }
});

test('a right click offers what can be done with the text there, and does it', async () => {
  await page.keyboard.press('Escape');
  const choose = (name: string) => page.getByRole('menu').getByRole('menuitem', { name }).click();
  const [filter] = await page.locator('input').all();
  assert.ok(filter);
  await filter.fill('tide');
  await filter.click({ button: 'right' });
  await choose('Select all');
  await allSelected();
  await filter.click({ button: 'right' });
  await choose('Cut');
  await page.waitForFunction((field) => (field as HTMLInputElement).value === '', await filter.elementHandle());
  await filter.click({ button: 'right' });
  await choose('Paste');
  await page.waitForFunction((field) => (field as HTMLInputElement).value === 'tide', await filter.elementHandle());
  await page.getByRole('button', { name: 'New book' }).first().click({ button: 'right' });
  assert.equal(await page.getByRole('menu').count(), 0);
});

test('a file dropped beside every target, and the way back, leave the page where it is', async () => {
  const address = page.url();
  const file = join(program.documents, 'dropped.html');
  await writeFile(file, 'elsewhere');
  const session = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', {
      type,
      x: 300,
      y: 700,
      data: { items: [], files: [file], dragOperationsMask: 1 },
    });
  assert.equal((await session.send('Page.getNavigationHistory')).entries.length, 1);
  await sleep(300);
  assert.equal(page.url(), address);
});

test("a reload from the browser's own menu is refused, and taken for no wish to close", async () => {
  await page.evaluate('document.title = "Same page"');
  const session = await page.context().newCDPSession(page);
  const isAsked = page.waitForEvent('dialog');
  await session.send('Page.reload');
  await isAsked;
  await sleep(300);
  assert.equal(await page.evaluate('document.title'), 'Same page'); // `page.title()` has none while the page is asked
});

test('a file that the page makes is saved', async () => {
  const saved = page.waitForEvent('download');
  await page.evaluate(() => {
    const link = document.createElement('a');
    link.href = URL.createObjectURL(new Blob(['key']));
    link.download = 'Recovery key.txt';
    link.click();
  });
  const download = await saved;
  assert.equal(download.suggestedFilename(), 'Recovery key.txt');
  assert.equal(await readFile(await download.path(), 'utf8'), 'key');
});
