import assert from 'node:assert/strict';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { startUpdateServer } from '../main/updater/updateServer.ts';
import { checkAccess } from './axe.ts';
import { Program } from './program.ts';

/** Starts the program and takes hold of its start-up screen. */
async function startSplash(t: TestContext, env: Record<string, string> = {}): Promise<Program> {
  const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-'));
  const program = new Program(folder, { MARROWLEAF_SPLASH: '1', ...env });
  t.after(() => program[Symbol.asyncDispose]());
  program.process = program.launch();
  await program.attach('https://start.');
  return program;
}

test('the start-up screen tells of an update, and gives way to the bookshelf when the writer goes on', async (t) => {
  await using server = await startUpdateServer('99.0.0');
  const program = await startSplash(t, { MARROWLEAF_UPDATE_URL: server.url, MARROWLEAF_COUNTRY: 'IE' });
  const { page } = program;
  await page.keyboard.press('Enter'); // too early: nothing happens
  await page.getByText(/^Version \d+\.\d+\.\d+$/).waitFor();
  await page.getByRole('status').getByText('Version 99.0.0 is available').waitFor();
  const button = page.getByRole('button', { name: 'Continue' });
  await button.and(page.locator(':focus')).waitFor();
  assert.deepEqual(await page.evaluate('[innerWidth, innerHeight]'), [560, 360]);
  await checkAccess(page, 'body');

  const second = program.launch(); // only brings the first one forward
  assert.equal(await new Promise((ended) => second.once('exit', ended)), 0);
  const closed = page.waitForEvent('close');
  await page.keyboard.press('Space');
  await closed;
  await program.attach();
  await program.page.getByRole('dialog', { name: 'Update available' }).waitFor();
  assert.equal(program.page.context().pages().length, 1);
});

test('the bookshelf opens although the writer has closed the start-up screen', async (t) => {
  const program = await startSplash(t);
  await program.page.close();
  await program.attach();
  await program.page.getByRole('button', { name: 'New book' }).waitFor();
});
