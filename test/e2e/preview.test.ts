import assert from 'node:assert/strict';
import { once } from 'node:events';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { proofBook } from '../fixtures/proofBook.ts';
import { checkAccess } from './axe.ts';
import { startProgram } from './program.ts';

const program = await startProgram({ books: await proofBook() });
after(() => program[Symbol.asyncDispose]());
/** The documents that are kept on the disk for previews. */
const previews = async () => (await readdir(join(program.documents, '.userdata/previews')).catch(() => [])).length;

async function preview(): Promise<Page> {
  const { page } = program;
  const opened = page.context().waitForEvent('page', { timeout: 120_000 }); // the first print loads fonts and threads
  await page.getByRole('button', { name: 'Preview', exact: true }).click();
  const window = await opened;
  await window.locator('canvas').first().waitFor();
  return window;
}

const chooseFormat = async () => {
  const { page } = program;
  await page.getByRole('button', { name: 'Export', exact: true }).first().click();
  await page.getByRole('dialog', { name: 'Export book' }).getByRole('radio', { name: 'PDF' }).check({ force: true });
};

test('the printed book opens in a window of its own, which a new preview replaces', async () => {
  await chooseFormat();
  const first = await preview();
  const place = first.getByRole('status');
  const count = Number(await first.locator('body').getAttribute('data-pages'));
  const reads = (text: string) => place.getByText(text, { exact: true }).waitFor();
  await reads(`Page 1 of ${count}`);
  for (const [key, text] of [
    ['ArrowRight', `Pages 2–3 of ${count}`],
    ['Space', `Pages 4–5 of ${count}`],
    ['PageUp', `Pages 2–3 of ${count}`],
  ] as const) {
    await first.keyboard.press(key);
    await reads(text);
  }
  await first.getByRole('button', { name: 'One page' }).click();
  await reads(`Page 2 of ${count}`);
  await first.keyboard.press('Space'); // which turns the page, and does not press the button again
  await reads(`Page 3 of ${count}`);
  await first.keyboard.press('PageUp');
  await reads(`Page 2 of ${count}`);
  await first.keyboard.press('Control++');
  await reads(`Page 2 of ${count}`);
  await first.keyboard.press('End');
  await reads(`Page ${count} of ${count}`);
  await first.keyboard.press('Home');
  await reads(`Page 1 of ${count}`);
  await checkAccess(first, 'body');
  if (process.env.KEEP_EXPORTS) await first.screenshot({ path: join(process.env.KEEP_EXPORTS, 'preview.png') });

  assert.equal(await previews(), 1);
  const isGone = first.waitForEvent('close');
  const second = await preview();
  await isGone;
  if (process.env.KEEP_EXPORTS) {
    await second.keyboard.press('ArrowRight');
    await second.waitForTimeout(800);
    await second.screenshot({ path: join(process.env.KEEP_EXPORTS, 'preview2.png') });
  }
  while ((await previews()) !== 1); // that of the first goes behind its window
  // Nobody else finds the document, nor anything beside the page.
  const status = (path: string) => second.evaluate(async (address) => (await fetch(address)).status, path);
  for (const path of ['/doc/0123456789abcdef.pdf', '/../window/index.html', '/.finished', '/doc/..%2Findex.html'])
    assert.equal(await status(path), 404, path);

  await program.close();
  assert.equal(await previews(), 0);
});

test('an unpublished book is not left on the disk by a program that was killed', async () => {
  await program.start();
  await chooseFormat();
  await preview();
  const ended = once(program.process, 'exit');
  program.process.kill('SIGKILL');
  await ended;
  assert.equal(await previews(), 1);
  await program.start();
  assert.equal(await previews(), 0);
});
