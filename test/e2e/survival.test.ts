import assert from 'node:assert/strict';
import { once } from 'node:events';
import { access, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { browserProcesses } from '../browserProcesses.ts';
import { startProgram } from './program.ts';

const program = await startProgram({
  books: { 'Tide/01 Ebb.md': 'Out.', 'Tide/02 Flood.md': 'In.', 'Gauge/Day.md': 'Calm.' },
});
after(() => program[Symbol.asyncDispose]());

const shelf = () => program.page.getByText('Gauge').first().waitFor();
const text = () => program.page.getByRole('textbox', { name: 'Chapter text' });
const browsers = () => browserProcesses('remote-debugging-pipe', program.documents);

test('a second start ends by itself and leaves the first alone', async () => {
  assert.deepEqual(await once(program.launch(), 'exit'), [0, null]);
  await shelf();
});

/** Ends the browser and waits for the next one. */
async function killBrowser(): Promise<void> {
  const old = browsers();
  for (const pid of old) process.kill(pid, 'SIGKILL');
  while (!browsers().some((pid) => !old.includes(pid))) await sleep(20);
  await program.attach();
}

test('a killed browser is started again under the running program, on the chapter with all that was saved', async () => {
  const { page } = program;
  await page.getByRole('button', { name: 'Continue writing' }).last().click();
  await page.locator('.rail').getByRole('button', { name: /Flood/ }).first().click();
  await text().getByText('In.').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' And in.');
  await page.keyboard.press('Control+s');
  await page.getByText(/^Saved \d/).waitFor();
  await killBrowser();
  await text().getByText('In. And in.').waitFor();
});

test('a place that is gone meanwhile leads to the bookshelf', async () => {
  await rm(join(program.bookshelf, 'Tide'), { recursive: true, maxRetries: 10 }); // a copy may just be written there
  await killBrowser();
  await shelf();
});

test('the browser ends with a killed program, and the next start is clean', async () => {
  program.process.kill('SIGKILL');
  await program.ended();
  await program.start();
  await shelf();
  await assert.rejects(access(join(program.documents, '.userdata/browser-damaged')));
  await program.close();
  assert.deepEqual(browsers(), []);
});
