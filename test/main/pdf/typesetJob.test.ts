import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { closeSync, mkdirSync, mkdtempSync, openSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import sharp from 'sharp';
import { typeset } from '../../../src/main/pdf/threads/typesetJob.ts';
import { printed } from './printed.ts';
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
  let told = 0;
  const onProgress = () => {
    told++;
    // Meanwhile the job goes on, and reports.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
    throw stop;
  };
  const body = Array.from({ length: 40 }, (_, at) => ({ type: 'chapter', id: `c${at}`, title: 'One' }));
  await assert.rejects(typeset('pages', { ...job, manifest: manifest({ body }) }, { onProgress }), stop);
  const stopper = new AbortController();
  const stopped = typeset('pages', job, { signal: stopper.signal });
  stopper.abort(stop);
  await assert.rejects(stopped, stop);
  assert.equal(told, 1, 'a stopped job is silent');
  const unread = Promise.reject(new Error('The book is gone.'));
  await assert.rejects(typeset('pages', unread, { signal: AbortSignal.abort(stop) }), stop);
});

test('a PDF is made there too, with its pictures prepared', async () => {
  mkdirSync(join(folder, 'images'));
  const picture = sharp({ create: { width: 3000, height: 900, channels: 3, background: 'teal' } });
  await picture.jpeg().toFile(join(folder, 'images/teal.jpg'));
  const texts = { a: '![](images/teal.jpg)\n\n![](images/none.png)' };
  const context = { imageDir: folder };
  const result = await typeset('pdf', { ...job, texts, options: { output: 'x1a' }, context });
  assert.deepEqual([result.picturesReduced, result.missingImages], [1, ['images/none.png']]);
  const file = await printed(result.buffer);
  assert.equal(file.pages.length, result.pages);
  assert.equal(file.pictures(result.pages - 1).size, 1);
});

test('a picture that is a pipe is left out, and holds up nothing', {
  skip: process.platform !== 'linux',
  timeout: 60_000,
}, async (t) => {
  const pipe = join(folder, 'images/pipe.png');
  execFileSync('mkfifo', [pipe]);
  t.after(() => closeSync(openSync(pipe, 'r+'))); // lets go of whoever reads it
  const texts = { a: '![](images/pipe.png)' };
  assert.deepEqual(await typeset('resolution', { ...job, texts, context: { imageDir: folder } }), []);
});
