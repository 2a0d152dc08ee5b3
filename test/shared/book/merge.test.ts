import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  mergeFontIds,
  mergeManifest,
  mergeNotes,
  mergeSeries,
  mergeSources,
  planFiles,
} from '../../../src/shared/book/merge/index.ts';
import type { BookNotes, SourcesData, StickyNote, Structure } from '../../../src/shared/book/types.ts';
import { chapter, drawn, tree } from './trees.ts';

const earlier = '2026-01-01T00:00:00.000Z';
const later = '2026-01-02T00:00:00.000Z';

test('chapter trees that changed on both sides', () => {
  type Newer = 'local' | 'remote' | 'either';
  const cases: [what: string, base: string, local: string, remote: string, newer: Newer, merged: string][] = [
    ['both add', '| a b |', '| a x b |', '| a b y |', 'either', '| a x b y |'],
    ['both add in one place', '| a b |', '| a x b |', '| a y b |', 'either', '| a y x b |'],
    ['both add at the start', '| a |', '| x a |', '| y a |', 'either', '| y x a |'],
    ['both add the same', '| a |', '| a x=L |', '| x=R a |', 'either', '| a x=L |'],
    ['both reorder', '| a b c |', '| b a c |', '| a c b |', 'remote', '| a c b |'],
    ['both reorder', '| a b c |', '| b a c |', '| a c b |', 'local', '| b a c |'],
    ['one reorders, the other retitles', '| a b c |', '| a b c=New |', '| b a c |', 'either', '| b a c=New |'],
    ['one reorders, the other adds', '| a b c |', '| c b a |', '| a b x c |', 'either', '| c b x a |'],
    ['one moves to another section', '| a b | z', '| b | z a', '| a b=New | z y', 'either', '| b=New | z y a'],
    ['there deleted, here edited', '| a b c |', '| a b=New c |', '| a c |', 'either', '| a b=New c |'],
    ['here deleted, there edited', '| a b c |', '| a c |', '| a b=New c |', 'either', '| a c |'],
    ['there deleted, here reordered', '| a b c |', '| c b a |', '| a c |', 'either', '| c a |'],
    ['both delete', '| a b c d |', '| a b c |', '| b c d |', 'either', '| b c |'],
    ['both retitle', '| a b |', '| a=L b |', '| a=R b=R |', 'remote', '| a=L b=R |'],
    ['numbered again there', '| -a b |', '| -a b=New |', '| a b |', 'either', '| a b=New |'],
    ['part dissolved there', '| P(a b) c |', '| P(a b) c x |', '| a b c |', 'either', '| a b c x |'],
    ['part dissolved here, filled there', '| P(a) c |', '| a c |', '| P(a n) c |', 'either', '| a n c |'],
    ['part with its chapters deleted there', '| P(a) b |', '| P(a) b c |', '| b |', 'either', '| b c |'],
    [
      'the same, but here the part has a new title',
      '| P(a) b |',
      '| P=New(a) b |',
      '| b c |',
      'either',
      '| P=New() b c |',
    ],
    ['part made there around a chapter', '| a b |', '| a=New b |', '| N(a x) b |', 'either', '| N(a=New x) b |'],
    ['the same, but this side’s order holds', '| a b c |', '| c b a |', '| N(a x) b c |', 'local', '| N(x) c b a |'],
    ['both fill one part', '| P(a) |', '| P(a x) |', '| P(y a) |', 'either', '| P(y a x) |'],
    ['part retitled there, filled here', '| P(a) |', '| P(a x) |', '| P=New(a) |', 'either', '| P=New(a x) |'],
  ];
  for (const [what, base, local, remote, newer, merged] of cases) {
    for (const side of newer === 'either' ? ['local', 'remote'] : [newer]) {
      const dated = (text: string, own: string) => ({ ...tree(text), modified: side === own ? later : earlier });
      const versions = [dated(base, ''), dated(local, 'local'), dated(remote, 'remote')] as const;
      const result = mergeManifest(...versions);
      assert.equal(drawn(result), merged, `${what} (newer: ${side})`);
      assert.deepEqual(versions[1], dated(local, 'local'), 'arguments stay as they were');
    }
  }
});

test('each detail of a book’s record comes from the side that changed it', () => {
  const tide = { ...tree('| a |'), title: 'Tide', subtitle: 'Old', cover: 'x', other: 1, modified: earlier };
  const merge = (local: object, remote: object) =>
    mergeManifest<object>(tide, { ...tide, ...local }, { ...tide, ...remote });
  const changed = { title: 'Ebb', cover: undefined, subtitle: 'Here' };
  const { pcnHistory, ...merged } = merge(changed, {
    other: 2,
    added: [1],
    subtitle: 'There',
    modified: later,
  }) as typeof tide & {
    pcnHistory: unknown;
  };
  assert.deepEqual(merged, {
    ...tree('| a |'),
    title: 'Ebb',
    subtitle: 'There',
    other: 2,
    added: [1],
    modified: later,
  });
  assert.deepEqual(pcnHistory, []);
  assert.equal((merge({ subtitle: 'Here' }, { subtitle: 'There' }) as typeof tide).subtitle, 'Here');
});

test('no issued control number is lost, but for the oldest beyond 200', () => {
  const issued = (n: number, format = 'pdf') => ({ pcn: `N${n}`, format, date: String(n).padStart(4, '0') });
  const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => issued(from + i));
  const record = (pcnHistory: object[]) => ({ ...tree('| a |'), pcnHistory });
  const merged = (local: object[], remote: object[]) =>
    mergeManifest(record([]), record(local), record(remote)).pcnHistory;
  assert.deepEqual(merged([issued(1), issued(4)], [issued(3), issued(1), issued(1, 'epub')]), [
    issued(1),
    issued(1, 'epub'),
    issued(3),
    issued(4),
  ]);
  assert.deepEqual(merged(numbers(0, 150), numbers(100, 250)), numbers(50, 250));
});

test('records that never agreed join into the newer one', () => {
  const here = { ...tree('i | a P(b) |'), title: 'Here', modified: earlier };
  const there = { ...tree('| b Q(c) | i'), title: 'There', modified: later };
  const joined = mergeManifest(null, here, there);
  assert.equal(joined.title, 'There');
  assert.equal(drawn(joined), '| b Q(c) a | i');
  assert.equal(drawn(mergeManifest(undefined, { ...here, modified: later }, there)), 'i | a P(b) c |');
});

test('chapters that an agent listed without ids survive a merge', () => {
  const unnamed = (title: string) => ({ title, file: `chapters/${title}.md` }) as never;
  const base = tree('| a |');
  const local: Structure = { ...base, body: [...base.body, unnamed('one'), unnamed('two')] };
  const remote: Structure = { ...base, body: [unnamed('three'), chapter('a=New')] };
  const titles = mergeManifest(base, local, remote).body.map(({ title }) => title);
  assert.deepEqual(titles, ['three', 'New', 'one', 'two']);
});

test('the plan for a folder’s files', () => {
  const cases: [file: string, base: string, local: string, remote: string, plan: string, merged: string | undefined][] =
    [
      ['same', '1', '2', '2', '', '2'],
      ['gone on both sides', '1', '', '', '', undefined],
      ['deleted there', '1', '1', '', 'deleteLocal', undefined],
      ['changed there', '1', '1', '2', 'download', '2'],
      ['new there', '', '', '2', 'download', '2'],
      ['deleted here', '1', '', '1', 'deleteRemote', undefined],
      ['changed here', '1', '2', '1', 'upload', '2'],
      ['deleted here, changed there', '1', '', '2', 'download', '2'],
      ['changed here, deleted there', '1', '2', '', 'upload', '2'],
      ['changed on both sides', '1', '2', '3', 'conflicts', '3'],
      ['new on both sides', '', '2', '3', 'conflicts', '3'],
      ['__proto__', '', '2', '', 'upload', '2'],
    ];
  const version = (at: 1 | 2 | 3) => Object.fromEntries(cases.filter((row) => row[at]).map((row) => [row[0], row[at]]));
  const { merged, ...plan } = planFiles(version(1), version(2), version(3));
  for (const [file, , , , decision, hash] of cases) {
    const lists = Object.entries(plan).filter(([, paths]) => paths.includes(file));
    assert.deepEqual(
      lists.map(([name]) => name),
      decision ? [decision] : [],
      file,
    );
    assert.equal(Object.getOwnPropertyDescriptor(merged, file)?.value, hash, file);
  }
  assert.deepEqual(planFiles(null, { b: '1', a: '1', Z: '1' }).upload, ['Z', 'a', 'b']);
});

test('the books of a series follow the side that reordered them; sharing stays on', () => {
  const series = (books: string, more: object = {}) => ({
    books: books.split(' ').map((book) => {
      const [id = '', title = id] = book.split('=');
      return { id, title };
    }),
    profiles: {},
    formerTitles: [] as string[],
    modified: earlier,
    ...more,
  });
  const booksOf = ({ books }: ReturnType<typeof series>) =>
    books.map(({ id, title }) => (id === title ? id : `${id}=${title}`)).join(' ');
  const cases: [base: string, local: string, remote: string, newer: string, merged: string][] = [
    ['a b c', 'a b c x', 'c b a', earlier, 'c x b a'],
    ['a b c', 'b a c', 'a c b', later, 'a c b'],
    ['a b c', 'b a c', 'a c b', earlier, 'b a c'],
    ['a b', 'a', 'a b=New y', earlier, 'a y'],
    ['a b', 'a=L b', 'y a b=R', later, 'y a=L b=R'],
  ];
  for (const [base, local, remote, modified, merged] of cases) {
    assert.equal(booksOf(mergeSeries(series(base), series(local), series(remote, { modified }))), merged);
  }

  const merged = mergeSeries<object>(
    series('a', { name: 'S', ignoredNames: ['x', 'y'], profiles: { p: 1, q: 1, r: 1 }, sharedDictionary: false }),
    series('a=New', {
      name: 'S',
      ignoredNames: ['x', 'z'],
      profiles: { p: 2, r: 1 },
      sharedDictionary: true,
      formerTitles: ['a'],
    }),
    series('a', {
      name: 'T',
      ignoredNames: ['y', 'x'],
      profiles: { p: 1, q: 1, s: 3 },
      formerTitles: ['New', 'b'],
      modified: later,
    }),
  );
  assert.deepEqual(merged, {
    name: 'T',
    sharedDictionary: true,
    profiles: { p: 2, s: 3 },
    ignoredNames: ['x', 'z'],
    books: [{ id: 'a', title: 'New' }],
    formerTitles: ['a', 'b'],
    modified: later,
  });
});

test('sources merge by key, and field by field where both sides changed one', () => {
  const data = (text: string, version?: number): SourcesData =>
    ({
      ...(version && { version }),
      sources: text
        .split(' ')
        .filter(Boolean)
        .map((source) => {
          const [id = '', title = id] = source.split('=');
          return { id, type: 'book', title };
        }),
    }) as SourcesData;
  const cases: [what: string, base: string, local: string, remote: string, merged: string][] = [
    ['both add', 'a b', 'a x b', 'y a b z', 'y a x b z'],
    ['removed here, edited there', 'a b', 'a', 'a b=New', 'a b=New'],
    ['edited here, removed there', 'a b', 'a b=New', 'a', 'a b=New'],
    ['each removes one', 'a b c', 'a b', 'b c', 'b'],
  ];
  for (const [what, base, local, remote, merged] of cases) {
    assert.deepEqual(mergeSources(data(base), data(local, 1), data(remote, 2)), data(merged, 2), what);
  }
  assert.deepEqual(mergeSources(null, null, data('a')), data('a', 1));

  const source = (more: object): SourcesData => ({ version: 1, sources: [{ id: 'a', type: 'book', ...more }] });
  const base = source({ title: 'T', page: '1', used: earlier });
  const local = source({ title: 'New', page: '2', used: later, modified: earlier });
  const remote = source({ title: 'T', page: '3', URL: 'u', modified: later });
  assert.deepEqual(
    mergeSources(base, local, remote),
    source({ title: 'New', page: '3', used: later, modified: later, URL: 'u' }),
  );
  assert.deepEqual(mergeSources(null, local, remote), remote, 'two sources that happen to have one key');
});

test('a comment’s deletion loses to an edit, and the later edit wins', () => {
  const notes = (text: string): StickyNote[] =>
    text
      .split(' ')
      .filter(Boolean)
      .map((note) => {
        const [id, comment = '', updated = ''] = note.split('=');
        return { id, text: comment, updated: updated && `2026-01-0${updated}` } as StickyNote;
      });
  const cases: [base: string, local: string, remote: string, merged: string][] = [
    ['a', 'a x', 'y a', 'a x y'],
    ['a b', 'a', 'a b=New', 'a b=New'],
    ['a b', 'a', 'a b', 'a'],
    ['a', 'a=L=2', 'a=R=3', 'a=R=3'],
    ['a', 'a=L=2', 'a=R=2', 'a=L=2'],
  ];
  const book = (text: string): BookNotes => ({ one: notes(text) });
  for (const [base, local, remote, merged] of cases) {
    assert.deepEqual(mergeNotes(book(base), book(local), book(remote)), book(merged));
  }
  assert.deepEqual(mergeNotes(book('a'), {}, book('a')), {});
  assert.deepEqual(mergeNotes(null, book('a'), { two: notes('b') }), { one: notes('a'), two: notes('b') });
});

test('a list of ids keeps what either side added and drops what either removed', () => {
  assert.deepEqual(mergeFontIds(['a', 'b', 'c'], ['a', 'x', 'b'], ['y', 'c', 'a']), ['a', 'x', 'y']);
  assert.deepEqual(mergeFontIds(null, ['a'], ['b', 'a']), ['a', 'b']);
});

test('a blank that the program has filled in is no change, and wins over no text', () => {
  const base: Structure & { author?: string; modified: string } = { ...tree('| a |'), modified: earlier };
  const filled = { ...base, author: '', modified: later };
  const written = { ...base, author: 'Ann' };
  assert.equal(mergeManifest(base, filled, written).author, 'Ann');
  assert.equal(mergeManifest(base, written, filled).author, 'Ann');
});
