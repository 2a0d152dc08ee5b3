import assert from 'node:assert/strict';
import { readFile, rm } from 'node:fs/promises';
import { test } from 'node:test';
import { readManifest, writeManifest } from '../../../src/main/library/record/manifest.ts';
import { bookshelf, copiesIn } from './shelf.ts';

const record = (details: object = {}) => ({
  id: 'b1',
  title: 'Tide',
  modified: '2020-01-01T00:00:00.000Z',
  ...details,
});

test('a record in another text format is read in its own language, and its bytes are kept before it is stored', async (t) => {
  const { library, at, read, put } = await bookshelf(t);
  const polish = Buffer.from('{"id":"b1","language":"pl","title":"Za\xbf\xf3\xb3\xe6"}', 'latin1');
  await put({ 'Tide/book.json': polish });

  const m = await readManifest(at('Tide'));
  assert.equal(m.title, 'Zażółć');
  await writeManifest(library, at('Tide'), m, { touch: false });
  assert.match(await read('Tide/book.json'), /"title": "Zażółć"/);
  const [copy] = await copiesIn(at('Tide'));
  assert.match(copy!, /^book--.*--original-windows-1250\.md$/);
  assert.deepEqual(await readFile(at(`Tide/.versions/${copy}`)), polish);
});

test('what a record cannot take in is kept aside before it is stored, and nothing else is', async (t) => {
  const { library, at, put, read } = await bookshelf(t, {
    'Ebb/book.json': record({ id: 'b2', mine: [1], isbns: [] }),
  });
  const wrong = JSON.stringify(record({ body: { chapters: [{ title: 'The Storm' }] } }));
  await put({ 'Tide/book.json': wrong });
  for (const folder of ['Tide', 'Ebb']) {
    for (let n = 0; n < 2; n++) await writeManifest(library, at(folder), await readManifest(at(folder)));
  }
  const [copy, ...more] = await copiesIn(at('Tide'));
  assert.deepEqual([await read(`Tide/.versions/${copy}`), more], [wrong, []]);
  assert.deepEqual(await copiesIn(at('Ebb')), []);
});

test('what holds no record is refused and stays as it is', async (t) => {
  const { at, put, read } = await bookshelf(t);
  const tooDeep = `{"id":${'['.repeat(1e6)}${']'.repeat(1e6)}}`; // which the parser takes seconds for
  for (const content of ['', '{"id":', '[1]', '"text"', tooDeep]) {
    await put({ 'Tide/book.json': content });
    await assert.rejects(readManifest(at('Tide')), {
      code: 'BAD_MANIFEST',
      message: /^book\.json in "Tide" is not valid JSON: /,
    });
    assert.equal(await read('Tide/book.json'), content);
  }
  await put({ 'Tide/book.json': ' '.repeat(9_000_000) });
  await assert.rejects(readManifest(at('Tide')), { code: 'BAD_MANIFEST', message: /^"book\.json" has 9 MB/ });
});

test('a record that another program changed since it was read is not written over', async (t) => {
  const { library, at, put, json } = await bookshelf(t, { 'Tide/book.json': record() });
  const m = await readManifest(at('Tide'));
  await put({ 'Tide/book.json': record({ author: 'An agent' }) });
  await assert.rejects(writeManifest(library, at('Tide'), m), { code: 'IO' });
  assert.equal((await json('Tide/book.json')).author, 'An agent');
});

test('a list of chapters that cannot be written never fails the record', async (t) => {
  const { library, at, json, read } = await bookshelf(t, { 'Tide/book.json': record(), 'Tide/_contents.md/x': '' });
  t.mock.method(console, 'error', () => {});
  const m = await readManifest(at('Tide'));
  m.author = 'Ada';
  await writeManifest(library, at('Tide'), m);
  assert.equal((await json('Tide/book.json')).author, 'Ada');

  await rm(at('Tide/_contents.md'), { recursive: true });
  await writeManifest(library, at('Tide'), m);
  assert.match(await read('Tide/_contents.md'), /^# Tide — Contents\n/);
});
