import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { typeset } from '../../../src/main/pdf/typesetJob.ts';
import { manifest } from './proof.ts';

const folder = mkdtempSync(join(tmpdir(), 'typeset-'));
process.env.TALLOWMARK_DOCUMENTS = folder;
after(() => rmSync(folder, { recursive: true }));

const job = {
  manifest: manifest({ title: 'Proof', body: [{ type: 'chapter', id: 'a', title: 'One' }] }),
  texts: { a: 'The *first* chapter.\n\n![](images/none.png)' },
  options: { leadIn: 'none' },
};

test('a book is laid out in another thread, which reports and can be stopped', async () => {
  const stages: string[] = [];
  const { pages, labels, toc } = await typeset('pages', job, { onProgress: (_, stage) => stages.push(stage) });
  assert.equal(pages.at(-1)?.text, 'The first chapter.\n');
  assert.deepEqual([labels.at(-1), toc], ['1', ['Chapter 1: One']]);
  assert.equal(stages[0], 'layout');
  assert.deepEqual(await typeset('resolution', job), []);

  const stop = new Error('stopped');
  const throwing = { onProgress: () => assert.fail(stop) };
  await assert.rejects(typeset('pages', job, throwing), stop);
  await assert.rejects(typeset('pages', job, { signal: AbortSignal.timeout(1) }), { name: 'TimeoutError' });
});
