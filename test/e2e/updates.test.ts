import assert from 'node:assert/strict';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Settings } from '../../src/shared/settings/types.ts';
import { latestYml, startUpdateServer } from '../main/updater/updateServer.ts';
import { checkAccess, checkBothSchemes, showScheme } from './axe.ts';
import { focused, keysAreHeard, tabTo } from './keyboard.ts';
import { startProgram } from './program.ts';

const server = await startUpdateServer('99.0.0');
// The offer waits until the privacy notice is read, however slow the computer is.
const isStarted = Promise.withResolvers<void>();
server.answer = (_, response) => void isStarted.promise.then(() => response.end(latestYml('99.0.0')));
const program = await startProgram({
  books: { 'Tide/01 Ebb.md': 'At first.\n' },
  env: {
    NODE_OPTIONS: '--import=./test/e2e/fullDisk.ts',
    MARROWLEAF_UPDATE_URL: server.url,
    MARROWLEAF_UPDATE_DRYRUN: '1',
    MARROWLEAF_UPDATE_DELAY_MS: '10',
    MARROWLEAF_UPDATE_TIMEOUT_MS: '90000',
    MARROWLEAF_COUNTRY: 'IE',
  },
});
server.answer = undefined;
isStarted.resolve();
const full = join(program.documents, 'full');
after(async () => {
  await rm(full, { force: true });
  await program[Symbol.asyncDispose]();
  await server[Symbol.asyncDispose]();
});

const { page } = program;
const button = (name: string) => page.getByRole('button', { name });
const dialog = (name: string) => page.getByRole('dialog', { name });
const settings = async () => {
  const { data } = (await page.evaluate(`bookApi.invoke('settings:get')`)) as { data: { settings: Settings } };
  return data.settings;
};
const installed = () => page.getByText('Update 99.0.0 downloaded and verified');

test('an update found at the start is offered when the writer rests, and installed when they say so', async () => {
  await dialog('Update available').waitFor();
  await page.getByText('Quieter').waitFor();
  assert.equal(await page.getByText('<b>Plain</b> words').count(), 1, 'HTML of a server is text');
  for (const scheme of ['parchment', 'midnight']) {
    await showScheme(page, scheme);
    await checkAccess(page, '.modal');
  }
  await button('Update and restart').click();
  await installed().waitFor();
  await dialog('Update available').waitFor({ state: 'detached' });
});

test('nothing is installed over a chapter that cannot be written; once it can, the next try installs', async () => {
  await button('Continue writing').last().click();
  const text = page.getByRole('textbox', { name: 'Chapter text' });
  await text.locator('p').first().click();
  await writeFile(full, '');
  await page.keyboard.type('Now ');
  await installed().waitFor({ state: 'detached' });

  const update = async () => {
    await page.evaluate(`bookApi.invoke('update:check').then(({ data }) =>
      window.dispatchEvent(new CustomEvent('ml-update-available', { detail: data })))`);
    await button('Update and restart').click();
  };
  await update();
  await page.getByText('The update was not installed, because this could not be saved: your last edits in').waitFor();
  assert.equal(await installed().count(), 0);
  await button('Continue').last().click();
  await rm(full);
  await update();
  await installed().waitFor();
});

test('the notes of all versions are asked of the same server', async () => {
  await page.evaluate(`bookApi.invoke('app:releaseNotes')`);
  assert.ok(server.asked.some((path) => path.startsWith('/win/release-notes.json?t=')));
});

test('Settings tells of the checks and hands an update on without saving anything', async () => {
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+,');
  await page.getByRole('tab', { name: 'Updates' }).click();
  await page.getByText('version 99.0.0 is available').waitFor();
  await page.getByText('Chosen from the Windows region (IE).').waitFor();
  await page.getByLabel('Update server').selectOption('us');
  assert.equal(await page.getByLabel('If the European server').count(), 0);
  await button('Check for updates now').click();
  await button('Update now…').waitFor();
  await checkAccess(page, '.modal');
  await button('Update now…').click();
  await dialog('Update available').waitFor();
  assert.equal(await dialog('Settings').count(), 0);
  assert.equal((await settings()).updateServer, 'auto');
  await page.keyboard.press('Escape');
});

test('who never touches the mouse decides about the American server, and for good if they like', async () => {
  const unavailable = dialog('The European update server is unavailable');
  const check = async () => {
    server.answer = (request) => void request.socket.destroy();
    await page.keyboard.press('Alt+h');
    await page.getByRole('menuitem', { name: 'Check for updates' }).press('Enter');
    await unavailable.waitFor();
    server.answer = undefined;
    await keysAreHeard(page);
  };
  await check();
  await checkBothSchemes(page, '.modal');
  await tabTo(page, 'Check the US server'); // which has the focus, unless the check took long
  await page.keyboard.press('Enter');
  await dialog('Update available').getByText('Release notes from the United States').waitFor();
  assert.equal(await unavailable.count(), 0);
  await page.keyboard.press('Escape');

  await check();
  await tabTo(page, 'Remember my choice');
  await page.keyboard.press('Space');
  await page.keyboard.press('Escape');
  await unavailable.waitFor({ state: 'detached' });
  while ((await settings()).updateFallback !== 'never') await sleep(20); // it is stored as the dialog goes
});

test('the reminder of half a year without updates is read and put away by keyboard', async () => {
  await page.evaluate(`window.dispatchEvent(
    new CustomEvent('ml-update-available', { detail: { kind: 'stale', days: 200, lastSuccess: '' } }))`);
  const reminder = dialog('Marrowleaf has not been updated in 6 months');
  await reminder.getByText('for six months or more').waitFor();
  await checkBothSchemes(page, '.modal');
  assert.equal(await focused(page), 'OK');
  await page.keyboard.press('Enter');
  await reminder.waitFor({ state: 'detached' });
  while ((await settings()).updates.lastStaleNotice === '') await sleep(20);
});

test('why an update was not installed is read and put away by keyboard', async () => {
  await page.evaluate(`window.dispatchEvent(
    new CustomEvent('ml-update-available', { detail: { kind: 'notInstalled', message: 'The disk is too full.' } }))`);
  const notice = dialog('The update was not installed');
  await notice.getByText('The disk is too full.').waitFor();
  await checkBothSchemes(page, '.modal');
  await page.keyboard.press('Enter');
  await notice.waitFor({ state: 'detached' });
});
