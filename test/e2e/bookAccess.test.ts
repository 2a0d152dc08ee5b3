import assert from 'node:assert/strict';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { THEMES } from '../../src/shared/themes/index.ts';
import { weir } from '../fixtures/weir.ts';
import { checkAccess, ONE_COLOUR_OFF, showScheme } from './axe.ts';
import { startProgram } from './program.ts';

const program = await startProgram({ books: await weir() });
after(() => program[Symbol.asyncDispose]());
const { page } = program;
const rail = page.getByRole('navigation', { name: 'Chapters' });
const open = (chapter: string) => rail.getByRole('button', { name: chapter }).click();

before(async () => {
  await page.locator('.hero').getByTitle('Continue writing').click();
  await page.locator('.prose').waitFor();
});

test('every chapter begins at its top, and the page ends with its sheet', async () => {
  await open('What the Gauge Said');
  await page.getByRole('img').last().scrollIntoViewIfNeeded();
  await open('Eels');
  await page.getByText('Eels, at last.').waitFor();
  const { top, rest } = await page.evaluate<{ top: number; rest: number }>(`(() => {
    const desk = document.querySelector('.desk');
    return { top: desk.scrollTop, rest: desk.scrollHeight - document.querySelector('.sheet').offsetHeight };
  })()`);
  assert.deepEqual([top, rest], [0, 0]);
});

test('the book screen can be read by everyone, in every colour scheme', async () => {
  await open('What the Gauge Said');
  await rail.getByRole('button', { name: /^Images/ }).click();
  await rail.locator('.rail-picture').waitFor();
  for (const [id, custom] of [...THEMES.map((theme) => [theme.id] as const), ...ONE_COLOUR_OFF]) {
    await showScheme(page, id, custom);
    await checkAccess(page, 'body', ['color-contrast']);
    await page.locator('.prose').focus(); // the frame steps back
    await page.mouse.move(0, 0);
    await checkAccess(page, 'body', ['color-contrast']);
    await page.evaluate('document.activeElement.blur()');
  }
  await checkAccess(page, 'body');
  await rail.locator('.current').click({ button: 'right' });
  await checkAccess(page, '.menu');
  await page.keyboard.press('Escape');
});

test('whoever hears the screen is told what the next key would delete, and which screen has opened', async () => {
  await open('What the Gauge Said');
  const text = page.getByLabel('Chapter text');
  const said = () => page.evaluate("document.querySelector('body > .unseen[role=status]').textContent");
  await text.press('ControlOrMeta+Home');
  const heard = new Set<unknown>();
  for (let step = 0; step < 40; step++) {
    await text.press(step % 2 ? 'ArrowDown' : 'End');
    heard.add(await said());
  }
  assert.match([...heard].join('; '), /Picture .+/);

  await rail.getByRole('button', { name: 'Chapter actions' }).first().press('Enter');
  await page.getByRole('menuitem', { name: 'Delete chapter…' }).click();
  const about = await page
    .getByRole('dialog')
    .evaluate((dialog) => document.getElementById(dialog.getAttribute('aria-describedby')!)!.textContent);
  assert.match(about!, /^Delete "Epigraph" /);
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Bookshelf' }).press('Enter');
  await page.locator('h1:focus', { hasText: 'Bookshelf. ' }).waitFor();
  await page.locator('.hero').getByTitle('Continue writing').click();
  await page.locator('.prose').waitFor();
});

test('the open chapter stands out, also in the colours of the system and when its file is gone', async () => {
  const grounds = () =>
    page.evaluate<string[]>(`['.tab-row.current', '.tab-row:not(.current, .matter)'].map(
      (row) => getComputedStyle(document.querySelector(row)).backgroundColor)`);
  await rm(join(program.bookshelf, 'The Weir in Winter/chapters/0000000004.md'));
  await rail.locator('.missing').getByRole('button').first().click();
  await rail.locator('.missing.current').waitFor();
  for (const forcedColors of ['none', 'active'] as const) {
    await page.emulateMedia({ forcedColors, reducedMotion: 'reduce' });
    const [open, other] = await grounds();
    assert.notEqual(open, other, forcedColors);
  }
  await page.emulateMedia({ forcedColors: 'none' });
});

test('in a narrow window the chapters fold away, and nothing is cut off', async () => {
  const devTools = await page.context().newCDPSession(page);
  const resize = (width: number) =>
    devTools.send('Emulation.setDeviceMetricsOverride', { width, height: 600, deviceScaleFactor: 1, mobile: false });
  await resize(720);
  await page.getByTitle('Show the chapters').click();
  await checkAccess(page, '.rail');
  await open('Ruan’s Answer');
  await page.getByTitle('Show the chapters').waitFor();

  await page.getByRole('button', { name: 'Bookshelf' }).click();
  await page.locator('.hero').getByTitle('Continue writing').click();
  await page.getByTitle('Show the chapters').click();
  await page.locator('.current :focus').waitFor();
  const rails = await rail.locator('.rail-body').boundingBox();
  const row = await rail.locator('.current').boundingBox();
  assert.ok(row!.y + row!.height <= rails!.y + rails!.height, 'the open chapter is in sight');
  await page.keyboard.press('Escape');

  const isCut = `[...document.querySelectorAll('body, .book, .desk')].some((part) => part.scrollWidth > part.clientWidth)`;
  for (const width of [720, 960, 1920]) {
    await resize(width);
    assert.equal(await page.evaluate(isCut), false, `${width} wide`);
  }
});
