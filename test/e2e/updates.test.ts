import assert from 'node:assert/strict';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { startUpdateServer } from '../main/updater/updateServer.ts';
import { checkAccess, showScheme } from './axe.ts';
import { startProgram } from './program.ts';

const server = await startUpdateServer('99.0.0');
const program = await startProgram({
  books: { 'Tide/01 Ebb.md': 'At first.\n' },
  env: {
    NODE_OPTIONS: '--import=./test/e2e/fullDisk.ts',
    MARROWLEAF_UPDATE_URL: server.url,
    MARROWLEAF_UPDATE_DRYRUN: '1',
    MARROWLEAF_UPDATE_DELAY_MS: '10',
    MARROWLEAF_COUNTRY: 'IE',
  },
});
const full = join(program.documents, 'full');
after(async () => {
  await rm(full, { force: true });
  await program[Symbol.asyncDispose]();
  await server[Symbol.asyncDispose]();
});

const { page } = program;
const button = (name: string) => page.getByRole('button', { name });
const dialog = (name: string) => page.getByRole('dialog', { name });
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
  await page.keyboard.type('Now ');
  await writeFile(full, '');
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
  const { data } = (await page.evaluate(`bookApi.invoke('settings:get')`)) as {
    data: { settings: { updateServer: string } };
  };
  assert.equal(data.settings.updateServer, 'auto');
  await page.keyboard.press('Escape');
});
