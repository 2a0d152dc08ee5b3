import { test } from 'node:test';
import { THEMES } from '../../src/shared/themes/index.ts';
import { checkAccess, showScheme } from './axe.ts';
import { startProgram } from './program.ts';

test('the bookshelf and its dialogs can be used by everyone, in every colour scheme', async () => {
  await using program = await startProgram({
    books: { 'Tide/01 One.md': 'One.\n', 'Salt/01 One.md': 'Two.\n', '_Archive/Old/01 One.md': 'Three.\n' },
  });
  const { page } = program;
  await page.locator('.hero').waitFor();
  for (const { id } of THEMES) {
    await showScheme(page, id);
    await checkAccess(page, 'body', ['color-contrast']);
  }

  const menu = page.locator('.book-card').getByTitle('Book actions');
  const fromMenu = (item: string) => async () => {
    await menu.click();
    await page.getByRole('menuitem', { name: item }).click();
  };
  const layers = [
    () => menu.click(),
    () => page.getByRole('button', { name: 'Change…' }).click(),
    () => page.getByRole('button', { name: 'New book', exact: true }).click(),
    fromMenu('Rename…'),
    fromMenu('Delete…'),
  ];
  for (const scheme of ['contrast', 'midnight']) {
    await showScheme(page, scheme);
    await checkAccess(page, 'body');
    for (const open of layers) {
      await open();
      await checkAccess(page, '.menu, .modal');
      await page.keyboard.press('Escape');
    }
    await page.getByRole('tab', { name: 'Archive' }).click();
    await checkAccess(page, 'main');
    await page.getByRole('tab').first().click();
  }
});
