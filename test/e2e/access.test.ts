import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { THEMES } from '../../src/shared/themes/index.ts';
import { checkAccess, ONE_COLOUR_OFF, showScheme } from './axe.ts';
import { startProgram } from './program.ts';

const program = await startProgram({
  books: { 'Tide/01 One.md': 'One.\n', 'Salt/01 One.md': 'Two.\n', '_Archive/Old/01 One.md': 'Three.\n' },
});
after(() => program[Symbol.asyncDispose]());
const { page } = program;

const devTools = await page.context().newCDPSession(page);
const resize = (width: number, height: number) =>
  devTools.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false });

test('in half a window, or at twice the size, every button can still be reached', async () => {
  await resize(480, 600);
  const outOfReach = () =>
    page.evaluate<string[]>(`[...document.querySelectorAll('main button, .modal button')]
      .filter((button) => button.getBoundingClientRect().right > document.documentElement.clientWidth)
      .map((button) => button.title || button.textContent)`);
  await page.locator('.hero').getByRole('button', { name: 'Details' }).click();
  await page.getByRole('dialog').getByRole('tab').first().waitFor();
  assert.deepEqual(await outOfReach(), []);
  await page.keyboard.press('Escape');
});

test('nothing moves under the pointer when a long list gives way to a short one', async () => {
  await resize(620, 680);
  await page.locator('.hero').waitFor();
  const look = () =>
    page.evaluate<[string, number]>(`[
      JSON.stringify(['.greeting .btn', '.tab + .tab', '.search'].map((part) => document.querySelector(part).getBoundingClientRect())),
      document.documentElement.clientWidth,
    ]`);
  const [at, roomBesideScrollbar] = await look();
  await page.getByRole('tab', { name: 'Archive' }).click();
  const [then, room] = await look();
  assert.ok(room > roomBesideScrollbar);
  assert.equal(then, at);
  await page.getByRole('tab').first().click();
  await devTools.send('Emulation.clearDeviceMetricsOverride');
});

test('a screen reader finds the books far below, too', async () => {
  await resize(960, 200);
  await page.locator('.book-card').getByTitle('Book actions').waitFor({ state: 'hidden' }); // too far to be drawn whole
  const { nodes } = await devTools.send('Accessibility.getFullAXTree');
  const headings = nodes.filter(({ role }) => role?.value === 'heading').map(({ name }) => name?.value);
  await devTools.send('Emulation.clearDeviceMetricsOverride');
  assert.ok(headings.includes('Tide') && headings.includes('Salt'), headings.join());
});

test('a screen reader that comes while a long chapter is open finds every paragraph', async () => {
  const long = await startProgram({
    books: { 'Tide/1 One.md': 'The sea was grey, and so was the sand.\n\n'.repeat(300) },
  });
  try {
    await long.page.getByRole('button', { name: 'Continue writing' }).click();
    await long.page.locator('.resting').waitFor();
    const session = await long.page.context().newCDPSession(long.page);
    const read = async () => {
      const { nodes } = await session.send('Accessibility.getFullAXTree');
      return nodes.filter(({ role, name }) => role?.value === 'StaticText' && /^The sea/.test(name?.value)).length;
    };
    assert.ok((await read()) < 300); // else nothing is spared
    await long.page.evaluate('document.documentElement.dataset.readAloud = ""'); // as the shell does
    assert.equal(await read(), 300);
  } finally {
    await long[Symbol.asyncDispose]();
  }
});

test('the bookshelf and its dialogs can be used by everyone, in every colour scheme', async () => {
  await page.locator('.hero').waitFor();
  for (const [id, custom] of [...THEMES.map((theme) => [theme.id] as const), ...ONE_COLOUR_OFF]) {
    await showScheme(page, id, custom);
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

test('when the last other book leaves the shelf, the book in hand has the focus', async () => {
  await page.locator('.book-card [title="Book actions"]').focus();
  await page.keyboard.press('Enter');
  await page.getByRole('menuitem', { name: /^Archive/ }).click();
  await page.getByRole('dialog', { name: 'Archive book?' }).waitFor();
  await page.keyboard.press('Enter');
  await page.locator('.book-card [title="Book actions"]').waitFor({ state: 'detached' });
  await page.locator('.hero [title="Book actions"]:focus').waitFor();
});
