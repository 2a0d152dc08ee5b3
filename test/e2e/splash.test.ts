import assert from 'node:assert/strict';
import { test } from 'node:test';
import { latestYml, startUpdateServer } from '../main/updater/updateServer.ts';
import { checkAccess } from './axe.ts';
import { startSplash } from './startSplash.ts';

/** An update server that answers when the test says so: until then the start-up screen stays, however slow the machine. */
async function startSlowServer() {
  const server = await startUpdateServer('99.0.0');
  const { promise, resolve: answer } = Promise.withResolvers<void>();
  server.answer = (_, response) => void promise.then(() => response.end(latestYml('99.0.0')));
  const env = { MARROWLEAF_UPDATE_URL: server.url, MARROWLEAF_UPDATE_TIMEOUT_MS: '300000', MARROWLEAF_COUNTRY: 'IE' };
  return Object.assign(server, { env, answerNow: answer });
}

test('the start-up screen gives way to the bookshelf when the writer goes on, though no update server answers', async () => {
  await using server = await startSlowServer();
  await using program = await startSplash(server.env);
  const { page } = program;
  await page.getByText(/^Version \d+\.\d+\.\d+$/).waitFor();
  const wentOnTooEarly = await page.evaluate(`(() => {
    if (document.querySelector('#continue').classList.contains('shown')) return false;
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    return location.hash !== '';
  })()`);
  assert.equal(wentOnTooEarly, false);
  await page.getByRole('status').getByText('Checking for updates…').waitFor();
  await page.getByRole('button', { name: 'Continue' }).and(page.locator(':focus')).waitFor();
  assert.deepEqual(await page.evaluate('[innerWidth, innerHeight]'), [560, 360]);
  await checkAccess(page, 'body');

  const second = program.launch(); // only brings the first one forward
  assert.equal(await new Promise((ended) => second.once('exit', ended)), 0);
  const closed = page.waitForEvent('close');
  await page.keyboard.press('Space');
  await closed;
  await program.attach();
  await program.page.getByRole('button', { name: 'New book', exact: true }).waitFor();
  assert.equal(program.page.context().pages().length, 1);
});

test('it tells of an update; the bookshelf opens and offers it although the writer has closed the screen', async () => {
  await using server = await startSlowServer();
  await using program = await startSplash(server.env);
  const told = program.page.getByRole('status').getByText('Version 99.0.0 is available').waitFor();
  server.answerNow();
  await told;
  await program.page.close();
  await program.attach();
  await program.page.getByRole('dialog', { name: 'Update available' }).waitFor();
});
