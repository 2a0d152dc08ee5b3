import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PDF_CANCELED, PdfBuilds } from '../../../src/main/export/pdfBuilds.ts';

const isStopped = ({ onProgress }: ReturnType<PdfBuilds['start']>) => {
  try {
    onProgress(0.5);
    return false;
  } catch (error) {
    assert.equal(error, PDF_CANCELED);
    return true;
  }
};

test('a build stops for its own token, for none, and for one that came before it', () => {
  const sent: unknown[] = [];
  const builds = new PdfBuilds((progress) => sent.push(progress));
  const first = builds.start('book', 'a');
  builds.cancel('book', 'another');
  assert.equal(isStopped(first), false);
  builds.cancel('book', 'a');
  assert.equal(isStopped(first), true);
  assert.equal(first.signal.reason, PDF_CANCELED); // which ends work that reports no progress
  first.done();
  const second = builds.start('book', 'another'); // cancelled before it began
  assert.equal(isStopped(second), true);
  second.done();
  const third = builds.start('book', 'another');
  builds.cancel('book');
  assert.equal(isStopped(third), true);
  assert.deepEqual(sent[0], { id: 'book', fraction: 0, stage: 'prepare' });

  for (let count = 0; count < 51; count++) builds.cancel('other', `t${count}`);
  assert.equal(isStopped(builds.start('other', 't0')), false); // only the last 50 are remembered
  assert.equal(isStopped(builds.start('other', 't1')), true);
});
