import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { test } from 'node:test';
import { idForFileName, manifestText, newId, normalizeRecord } from '../../../src/shared/book/record.ts';
import { allChapters } from '../../../src/shared/book/structure/index.ts';
import { IDS_MADE_UP } from '../../../src/shared/book/types.ts';

const sha1 = (text: string): string => createHash('sha1').update(text).digest('hex');
const now = '2026-03-01T10:00:00.000Z';
const read = (raw: unknown) => normalizeRecord(raw, { folder: 'The Folder', now, sha1 });
const idOf = (text: string): string => sha1(text).slice(0, 10);

test('whatever the file holds, the record is complete', () => {
  for (const raw of [undefined, null, 7, 'text', [1], {}]) {
    const m = read(raw);
    assert.equal(m.title, 'The Folder');
    assert.match(m.id, /^[0-9a-f]{10}$/);
    assert.equal(m[IDS_MADE_UP], true);
    assert.deepEqual([m.front, m.body, m.back, m.isbns, m.pdf], [[], [], [], [], {}]);
    assert.deepEqual([m.created, m.modified], [now, '']);
    assert.deepEqual([m.rightsStatement.enabled, m.fictionStatement.enabled], [true, false]);
  }
  const odd = read({
    id: 'x',
    title: 1984,
    isbns: 'no',
    body: 'no',
    pcnMode: 'no',
    captionStyle: [],
    pdf: 'no',
    front: [3, null],
  });
  assert.equal(odd.title, 1984);
  assert.equal(odd.pcnMode, 'date');
  assert.deepEqual([odd.isbns, odd.front, odd.body, odd.pdf], [[], [], [], {}]);
  assert.equal(odd[IDS_MADE_UP], undefined);
});

test('numbers and older keys are read as they were meant', () => {
  const cases: [raw: object, pad: number, next: number][] = [
    [{ pcnPad: '6', pcnNext: -3 }, 6, 1],
    [{ pcnPad: 'six', pcnNext: ' 12 ' }, 4, 12],
    [{}, 4, 1],
    [{ pcnPad: null, pcnNext: null }, 0, 0],
  ];
  for (const [raw, pad, next] of cases) assert.deepEqual([read(raw).pcnPad, read(raw).pcnNext], [pad, next]);

  const m = read({
    isbn: 9781234567897,
    fictionStatement: { enabled: 'yes' },
    contributors: [{ name: 'Ada', x: 1 }, 5],
  });
  assert.deepEqual(m.isbns, [{ type: '', custom: '', value: '9781234567897' }]);
  assert.ok(!Object.hasOwn(m, 'isbn'));
  assert.deepEqual(m.fictionStatement, { enabled: true, text: '' });
  assert.deepEqual(m.contributors, [{ role: 'contributor', custom: '', name: 'Ada' }]);
});

test('missing ids are made of what an entry holds, the same on every reading', () => {
  const raw = {
    id: 'book',
    front: [{ type: 'part', file: 'a.md', numbering: 'global' }],
    body: [
      { file: 'a.md', unnumbered: false },
      { type: 'part', title: 'One', chapters: [{ file: 'a.md', unnumbered: true, mood: 'dark' }, { id: ' kept ' }] },
      { type: 'part', title: 2, numbering: 'independent' },
    ],
    back: [{ type: 'note', file: 'a.md' }],
  };
  const m = read(raw);
  assert.deepEqual(
    allChapters(m).map(({ chapter }) => chapter.id),
    [idOf('a.md#1'), idOf('a.md#3'), idOf('a.md#4'), ' kept ', idOf('a.md#2')],
  );
  assert.deepEqual(m.front[0], { type: 'chapter', id: idOf('a.md#1'), title: '', file: 'a.md', numbering: 'global' });
  assert.deepEqual(m.body[0], { type: 'chapter', id: idOf('a.md#3'), title: '', file: 'a.md' });
  assert.deepEqual(m.body[1], {
    type: 'part',
    id: idOf('part#1#One'),
    title: 'One',
    numbering: 'global',
    chapters: [
      { type: 'chapter', id: idOf('a.md#4'), title: '', file: 'a.md', unnumbered: true, mood: 'dark' },
      { type: 'chapter', id: ' kept ', title: '', file: '' },
    ],
  });
  assert.equal(m.body[2]?.id, idOf('part#2#2'));
  assert.equal(m[IDS_MADE_UP], true);
  assert.deepEqual(read(raw), m);
  assert.equal(read(JSON.parse(manifestText(m)))[IDS_MADE_UP], undefined);
});

test('no two entries share an id, whoever copied or added one', () => {
  const first = { id: 'x', file: 'a.md' };
  const copied = read({ id: 'book', body: [first, { id: 'x', type: 'part', chapters: [{ id: 'x', file: 'b.md' }] }] });
  assert.deepEqual(
    [...allChapters(copied).map(({ chapter }) => chapter.id), copied.body[1]?.id],
    ['x', idOf('b.md#1'), idOf('part#1#')],
  );
  assert.equal(copied[IDS_MADE_UP], true);

  const stored = read({ id: 'book', body: [{}, { type: 'part' }] });
  const added = read({ ...stored, body: [...stored.body, {}, { type: 'part' }] });
  assert.equal(new Set(added.body.map(({ id }) => id)).size, 4);
  assert.deepEqual(added.body.slice(0, 2), stored.body);
});

test('the stored form has a fixed order, keeps foreign keys, and reads back the same', () => {
  const raw = JSON.parse(
    '{"zeta":[1],"back":[],"isbn":"","pinned":"","datePrompt":"off","modified":"m","id":"b","alpha":{"b":1,"a":2},"language":"fr","__proto__":{"polluted":1}}',
  );
  const m = read(raw);
  const text = manifestText(m);
  const keys = Object.keys(JSON.parse(text));
  assert.deepEqual(keys.slice(0, 4), ['app', 'formatVersion', 'id', 'title']);
  assert.deepEqual(keys.slice(-9), [
    'pdf',
    'datePrompt',
    'created',
    'modified',
    'zeta',
    'alpha',
    'front',
    'body',
    'back',
  ]);
  assert.ok(!keys.includes('pinned') && !keys.includes('isbn') && !keys.includes('series'));
  assert.ok(text.startsWith('{\n  "app": "Marrowleaf",\n') && text.endsWith('  "back": []\n}\n'));
  const { pinned, ...rest } = m;
  assert.deepEqual([pinned, read(JSON.parse(text))], ['', rest]);
  assert.equal(({} as { polluted?: number }).polluted, undefined);
});

test('only harmless ids become part of a file name', () => {
  assert.equal(idForFileName('a1-B_2', sha1), 'a1-B_2');
  for (const id of ['/../../x', 'a:b', '..', 'a b', 'x'.repeat(65)]) assert.equal(idForFileName(id, sha1), idOf(id));
  assert.notEqual(newId(), newId());
});
