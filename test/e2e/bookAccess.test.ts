import assert from 'node:assert/strict';
import { test } from 'node:test';
import { THEMES } from '../../src/shared/themes/index.ts';
import { weir } from '../fixtures/weir.ts';
import { checkAccess, showScheme } from './axe.ts';
import { startProgram } from './program.ts';

test('the book screen can be read and used by everyone, in every colour scheme and in a small window', async () => {
  await using program = await startProgram({ books: await weir() });
  const { page } = program;
  await page.locator('.hero').getByTitle('Continue writing').click();
  await page.getByRole('button', { name: 'What the Gauge Said' }).click();
  await page.getByRole('button', { name: /^Images/ }).click();
  await page.locator('.rail-picture').waitFor();
  for (const { id } of THEMES) {
    await showScheme(page, id);
    await checkAccess(page, 'body', ['color-contrast']);
    await page.locator('.prose').focus(); // the frame steps back
    await page.mouse.move(0, 0);
    await checkAccess(page, 'body', ['color-contrast']);
    await page.evaluate('document.activeElement.blur()');
  }
  await checkAccess(page, 'body');
  await page.locator('.tab-row.current').click({ button: 'right' });
  await checkAccess(page, '.menu');
  await page.keyboard.press('Escape');

  const devTools = await page.context().newCDPSession(page);
  const resize = (width: number, height: number) =>
    devTools.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false });
  await resize(720, 600);
  await page.getByTitle('Show the chapters').click();
  await checkAccess(page, '.rail');
  await page.getByRole('button', { name: 'Eels' }).click();
  await page.getByTitle('Show the chapters').waitFor();
  const isCut =
    '[...document.querySelectorAll("body, .book, .desk")].some((part) => part.scrollWidth > part.clientWidth)';
  for (const width of [720, 960, 1920]) {
    await resize(width, 600);
    assert.equal(await page.evaluate(isCut), false, `${width} wide`);
  }
});
