import assert from 'node:assert/strict';
import { stat } from 'node:fs/promises';
import { test } from 'node:test';
import { requireAllRead } from '../../../src/main/library/index.ts';
import { chapter } from '../../shared/book/trees.ts';
import { bookshelf } from './shelf.ts';

test('saved details are cleaned, and unknown ones ignored', async (t) => {
  const { library, json } = await bookshelf(t);
  const { id } = await library.createBook({ title: 'Tide' });
  await library.updateMeta(id, {
    subtitle: ' A Novel ',
    copyrightMisc: 'One\r\nTwo\r\n',
    pcnMode: 'increment',
    pcnPad: 20,
    pcnNext: '4.7',
    pcnPrefix: ' A-',
    copyrightHolder: 'nobody',
    language: 'tlh',
    contributors: [{ name: ' Bea ' }, { role: 'editor', name: ' ' }, 'text'],
    isbns: [{ type: '', value: ' ' }, { type: 'ebook' }],
    pictureDescriptionChanges: { 'images/a.png': 'A map', 'images/b.png': '' },
    rightsStatement: { text: ' Mine ' },
    nonsense: 1,
  });
  await library.updateMeta(id, { pictureDescriptionChanges: { 'images/a.png': null }, captionStyle: { plugin: 'on' } });
  await library.updateMeta(id, { 'captionStyle.size': 11 }, { base: { 'captionStyle.size': 9.5 } });
  const m = await json('Tide/book.json');
  const changed = { subtitle: 'A Novel', copyrightMisc: 'One\nTwo', pcnPad: 12, pcnNext: 4, pcnPrefix: ' A-' };
  for (const [key, value] of Object.entries(changed)) assert.equal(m[key], value, key);
  assert.deepEqual(m.contributors, [{ role: 'contributor', custom: '', name: 'Bea' }]);
  assert.deepEqual(m.isbns, [{ type: 'ebook', custom: '', value: '' }]);
  assert.deepEqual(m.pictureDescriptions, { 'images/b.png': '' });
  assert.deepEqual([m.copyrightHolder, m.language, m.nonsense], ['author', undefined, undefined]);
  assert.deepEqual(m.rightsStatement, { enabled: true, text: 'Mine' });
  assert.partialDeepStrictEqual(m.captionStyle, { size: 11, plugin: 'on' }, 'the keys of other programs stay');
});

test('a save that changes nothing writes nothing, and outside changes stay unless the writer made them too', async (t) => {
  const { library, at, json } = await bookshelf(t);
  const { id } = await library.createBook({ title: 'Tide', author: 'Ada' });
  const { mtimeMs, ino } = await stat(at('Tide/book.json'));
  await library.updateMeta(id, { author: 'Ada ' });
  const now = await stat(at('Tide/book.json'));
  assert.deepEqual([now.mtimeMs, now.ino], [mtimeMs, ino]);

  const base = { author: 'Ada', edition: '' };
  await library.updateMeta(id, { author: 'An agent' });
  await library.updateMeta(id, { edition: '2' }, { base });
  await assert.rejects(
    library.updateMeta(id, { author: 'Bea' }, { base }),
    (error: { code: string; details: { conflicts: string[] } }) => {
      assert.deepEqual([error.code, error.details.conflicts], ['DETAILS_CHANGED', ['author']]);
      return true;
    },
  );
  const { author, edition } = await json('Tide/book.json');
  assert.deepEqual([author, edition], ['An agent', '2']);
});

test('a new title that is taken saves none of the details', async (t) => {
  const { library, at, json } = await bookshelf(t, { 'Ebb/x': '' });
  const { id } = await library.createBook({ title: 'Tide' });
  await assert.rejects(library.updateMeta(id, { title: 'Ebb', author: 'Ada' }), { code: 'EXISTS' });
  assert.equal((await json('Tide/book.json')).author, '');
  assert.equal((await library.updateMeta(id, { title: ' Low Tide ', author: 'Ada' })).title, 'Low Tide');
  assert.equal((await library.locate(id)).dir, at('Low Tide'));
});

test('printed control numbers are remembered, the last 200, without touching the date of the last change', async (t) => {
  const pcnHistory = Array.from({ length: 200 }, (_, n) => ({ pcn: `${n}` }));
  const { library } = await bookshelf(t, { 'Tide/book.json': { id: 'b1', modified: 'then', pcnNext: 7, pcnHistory } });
  const issued = { pcn: '0007', reused: false, mode: 'increment' } as const;
  const m = await library.recordPcn('b1', issued, 'pdf', '/out/Tide.pdf', 'hash');
  assert.deepEqual([m.pcnLast, m.pcnNext, m.pcnHash, m.modified], ['0007', 8, 'hash', 'then']);
  assert.equal(m.pcnHistory.length, 200);
  assert.deepEqual([m.pcnHistory[0]?.pcn, m.pcnHistory[199]?.file], ['1', 'Tide.pdf']);
});

test('an export says which chapters it could not read, and what helps', () => {
  const m = { front: [], body: [chapter('a'), chapter('b')], back: [] } as never;
  const missing = { id: 'a', file: 'chapters/a.md', missing: true, error: 'ENOENT' };
  assert.throws(() => requireAllRead(m, [missing]), {
    code: 'UNREAD',
    message:
      'Nothing was exported, because this chapter could not be read: Chapter 1: a (chapters/a.md: the file is missing).' +
      ' A missing file may still be on its way from cloud sync; otherwise restore it, or remove the chapter from the book.',
  });
  const locked = { id: 'x', file: 'x.md', missing: false, error: 'EBUSY' };
  assert.throws(() => requireAllRead(m, [missing, locked], 'The index was not made'), {
    message:
      /^The index was not made, because these chapters .*; a chapter \(x\.md: the file could not be read, EBUSY\)\. If another program has the file open, close it and try again\. A missing/,
  });
});
