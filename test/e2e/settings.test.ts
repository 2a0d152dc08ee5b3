import assert from 'node:assert/strict';
import { readFileSync, renameSync } from 'node:fs';
import { after, before, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { SettingsBundle } from '../../src/shared/settings/types.ts';
import { checkAccess, checkBothSchemes } from './axe.ts';
import { type Program, startProgram } from './program.ts';

let program: Program;
let page: Page;
before(async () => {
  program = await startProgram({ books: { 'Tide/One.md': 'The sea.' } });
  page = program.page;
});
after(() => program[Symbol.asyncDispose]());

const dialog = () => page.getByRole('dialog', { name: 'Settings' });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const open = async () => {
  await page.getByRole('button', { name: /^Settings/ }).click();
  await dialog().waitFor();
};
const isGone = () => dialog().waitFor({ state: 'detached' });
const ground = () => page.evaluate('document.documentElement.style.getPropertyValue("--bg")');
const settingsInForce = async () => ((await program.invoke('settings:get')) as { data: SettingsBundle }).data.settings;
const stored = () => readFileSync(`${program.bookshelf}.config/settings.xml`, 'utf8');

test('a colour scheme shows at once, goes with Cancel and stays when it is saved', async () => {
  const before = await ground();
  await open();
  await checkAccess(page, '.settings-dialog');
  await button('Midnight · dark').click();
  assert.equal(await ground(), '#12151c');
  await button('Cancel').click();
  await isGone();
  assert.equal(await ground(), before);

  await open();
  await button('Midnight · dark').click();
  await checkAccess(page, '.settings-dialog');
  const autosave = dialog().getByLabel('Autosave after (seconds)');
  await autosave.fill('99999');
  await autosave.press('Tab');
  assert.equal(await autosave.inputValue(), '600');
  await autosave.fill('7');
  await button('Save settings').click();
  await isGone();
  assert.equal(await ground(), '#12151c');
  assert.match(stored(), /midnight/);
  assert.match(stored(), /<AutosaveSeconds>7</);
});

test('whoever closes the dialog over changes is asked; a change taken back is none', async () => {
  await open();
  const hints = dialog().getByText('Smart punctuation while typing');
  await hints.click();
  await page.keyboard.press('Escape');
  await button('Keep editing').click();
  await hints.click();
  await page.keyboard.press('Escape');
  await isGone();
});

test('the Offline mode is chosen with the arrow keys, which keep their place', async () => {
  await open();
  await page.getByRole('tab', { name: 'Offline mode' }).click();
  await page.getByRole('radio', { name: 'Everything on' }).focus();
  for (const mode of ['No AI', 'No cloud sync', 'Offline', 'Everything on']) {
    await page.keyboard.press('ArrowDown');
    await page.getByRole('radio', { name: mode, checked: true }).and(page.locator('[aria-disabled="false"]')).waitFor();
  }
  await page.keyboard.press('Escape');
  await isGone();
});

test('a switch comes into sight with the focus', async () => {
  await open();
  const lastSwitch = dialog().getByRole('checkbox', { name: 'Show Rephrase' });
  await lastSwitch.focus();
  const row = (await dialog().getByText('Show Rephrase').boundingBox())!;
  const foot = (await button('Save settings').boundingBox())!;
  assert.ok(row.y + row.height <= foot.y, `The switch at ${row.y} lies behind the buttons at ${foot.y}.`);
  await page.keyboard.press('Escape');
  await isGone();
});

test('the About box leads to what is to be read, and everybody can read it', async () => {
  await button('About Marrowleaf').click();
  await page.getByRole('dialog', { name: 'About Marrowleaf' }).waitFor();
  await button('Third-party notices').click();
  await checkBothSchemes(page, '.modal');
  for (const name of ['Release notes', 'Privacy policy', 'License terms']) {
    await button(name).click();
    const text = page.getByRole('dialog', { name });
    await text.getByRole('heading', { level: 3 }).first().waitFor();
    await checkAccess(page, '.modal');
    await page.keyboard.press('Escape');
    await text.waitFor({ state: 'detached' });
  }
  await page.keyboard.press('Escape');
});

test('a drive that comes back while the writer is in Settings waits for them, and gets what they typed', async () => {
  const away = `${program.bookshelf} away`;
  await program.close();
  renameSync(program.bookshelf, away);
  await program.start();
  ({ page } = program);
  await page.getByText('Your bookshelf cannot be reached').waitFor();
  await open();
  await dialog().getByLabel('Autosave after (seconds)').fill('9');
  await button('Save settings').click();
  await isGone();
  await open();
  const seconds = dialog().getByLabel('AI request timeout (seconds)');
  await seconds.fill('1');
  renameSync(away, program.bookshelf);
  while ((await settingsInForce()).colorScheme !== 'midnight') await sleep(100); // the bookshelf's own
  await seconds.press('End');
  await page.keyboard.type('20');
  const loadedAgain = page.waitForEvent('load');
  await button('Save settings').click();
  await loadedAgain;
  await page.getByText('Your books are in').waitFor();
  const { colorScheme, autosaveSeconds, apiTimeoutSeconds } = await settingsInForce();
  assert.deepEqual([colorScheme, autosaveSeconds, apiTimeoutSeconds], ['midnight', 9, 120]);
  assert.match(stored(), /<AutosaveSeconds>9</);
});
