import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startProgram } from './program.ts';

test('the window shows the bookshelf and can do nothing but ask', async () => {
  await using program = await startProgram();
  const { page } = program;
  await page.getByRole('button', { name: 'New book', exact: true }).waitFor();
  const ask = (code: string) => page.evaluate(`(async () => ${code})().catch((error) => error.message)`);
  assert.equal(await ask('typeof require'), 'undefined');
  assert.deepEqual(await ask('Object.keys(bookApi).sort()'), ['flushed', 'invoke', 'on', 'pathForFile']);
  assert.equal(await ask('bookApi.invoke("book:burn")'), 'Blocked channel book:burn');
  assert.equal(await ask('bookApi.on("app:flushed", () => {})'), 'Blocked event app:flushed');
  for (const address of ['https://example.org/', 'https://studio.invalid/index.html', 'bookcover://book/x/1'])
    assert.equal(await ask(`fetch("${address}")`), 'Failed to fetch', address);
});
