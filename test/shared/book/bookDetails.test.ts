import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { test } from 'node:test';
import { KEYS } from '../../../src/shared/book/bookDetails/fields.ts';
import {
  type BookDetailsForm,
  type DetailKey,
  describeDetail,
  detailNames,
  detailsDiff,
  detailsFromForm,
  FIELDS,
  type FlatDetails,
  formFromManifest,
  mergeDetails,
  nestDetails,
  refreshDetails,
  resolveDetails,
} from '../../../src/shared/book/bookDetails/index.ts';
import {
  copyrightBlocks,
  DEFAULT_FICTION_STATEMENT,
  DEFAULT_RIGHTS_STATEMENT,
} from '../../../src/shared/book/copyright.ts';
import { normalizeRecord } from '../../../src/shared/book/record.ts';

const sha1 = (text: string): string => createHash('sha1').update(text).digest('hex');
const book = (raw: object) => normalizeRecord({ id: 'b', title: 'Tide', ...raw }, { folder: '', now: '', sha1 });
const form = (raw: object, typed: Partial<BookDetailsForm> = {}): BookDetailsForm => ({
  ...formFromManifest(book(raw)),
  ...typed,
});

test('there are 51 details, in four tabs', () => {
  const tabs = Map.groupBy(FIELDS, ({ tab }) => tab);
  assert.deepEqual(
    Array.from(tabs, ([tab, { length }]) => `${tab} ${length}`),
    ['details 9', 'copyright 25', 'pictures 4', 'references 13'],
  );
  assert.deepEqual(new Set(Object.keys(detailsFromForm(form({})))), new Set(KEYS));
});

test('the form shows standard wordings and real rows only; a copyright page can be made of it', () => {
  const shown = form({
    title: 1984,
    isbns: [{ value: ' ' }, { value: '978', type: 'pdf' }],
    contributors: [{ role: 'editor' }],
    language: 'xx',
  });
  assert.deepEqual(
    [shown.title, shown.isbns.length, shown.contributors, shown.language, shown.rightsStatement.text],
    ['1984', 1, [], 'en-US', DEFAULT_RIGHTS_STATEMENT],
  );
  assert.equal(copyrightBlocks(shown)[0]?.text, '1984');
});

test('forms that would save the same have nothing to send', () => {
  const same: [raw: object, typed: Partial<BookDetailsForm>][] = [
    [{}, { title: ' Tide ' }],
    [{ copyrightMisc: 'a\nb' }, { copyrightMisc: ' a\rb\r\n' }],
    [{}, { isbns: [{ type: 'pdf', custom: '', value: ' ' }] }],
    [{}, { fictionStatement: { enabled: false, text: ` ${DEFAULT_FICTION_STATEMENT}` } }],
    [{ seriesNumber: '2' }, { seriesNumber: '3' }],
    [{ pcnLast: '26j06a' }, { pcnLast: '26J06A ' }],
    [{ pcnPad: 12 }, { pcnPad: 40 }],
  ];
  for (const [raw, typed] of same) assert.deepEqual(detailsDiff(form(raw), form(raw, typed)), { patch: {}, base: {} });

  const reworded = form({ rightsStatement: { enabled: true, text: 'Some rights.' } });
  const back = { ...reworded, rightsStatement: { enabled: true, text: DEFAULT_RIGHTS_STATEMENT } };
  assert.deepEqual(detailsDiff(reworded, back), {
    patch: { 'rightsStatement.text': '' },
    base: { 'rightsStatement.text': 'Some rights.' },
  });
});

test('a save applies what nobody else changed and reports what somebody did', () => {
  const cases: [
    now: object,
    patch: Partial<FlatDetails>,
    base: Partial<FlatDetails>,
    apply: object,
    conflicts: string,
  ][] = [
    [{ subtitle: 'Old' }, { subtitle: 'New' }, { subtitle: 'Old' }, { subtitle: 'New' }, ''],
    [{ subtitle: 'New' }, { subtitle: 'New' }, { subtitle: 'Old' }, {}, ''],
    [{ subtitle: 'Their' }, { subtitle: 'New' }, { subtitle: 'Old' }, {}, 'subtitle'],
    [{ subtitle: 'Old' }, { subtitle: 'New' }, {}, {}, 'subtitle'],
    [{ series: 'S', seriesNumber: '5' }, { series: '' }, { series: 'S' }, { series: '', seriesNumber: '' }, ''],
    [{ series: 'Z' }, { series: '', seriesNumber: '' }, { series: 'S', seriesNumber: '1' }, {}, 'series'],
    [{}, { seriesNumber: '3' }, { seriesNumber: '2' }, {}, ''],
    [{}, { series: 'S', seriesNumber: '3' }, { series: '', seriesNumber: '' }, { series: 'S', seriesNumber: '3' }, ''],
    [{}, { nonsense: 1 } as object, {}, {}, ''],
  ];
  for (const [now, patch, base, apply, conflicts] of cases) {
    const merged = mergeDetails(book(now), patch, base);
    assert.deepEqual([merged.apply, merged.conflicts.join()], [apply, conflicts]);
  }
});

test('one part of a statement saves with the others as they are now', () => {
  const now = detailsFromForm(form({ fictionStatement: { enabled: true, text: 'Mine.' } }));
  assert.deepEqual(
    nestDetails(
      { title: 'Ebb', 'fictionStatement.text': '', 'captionStyle.size': 8, 'captionStyle.align': 'left' },
      now,
    ),
    {
      title: 'Ebb',
      fictionStatement: { enabled: true, text: '' },
      captionStyle: { font: 'body', size: 8, style: 'italic', align: 'left' },
    },
  );
});

test('an outside change reaches an open dialog without touching what the writer typed', () => {
  const start = form({ author: 'Ada', edition: '1', series: 'S', seriesNumber: '1' });
  const typed: BookDetailsForm = {
    ...start,
    author: 'Ben',
    edition: '2',
    lccn: '7',
    subtitle: 'Typing ',
    seriesNumber: '2',
  };
  const fresh = book({ author: 'Cy', edition: '2', publisher: ' Low ', fictionStatement: { enabled: true } });
  const { updated, conflicts, ...forms } = refreshDetails({ start, form: typed, fresh });
  assert.deepEqual(conflicts, { author: 'Cy' });
  assert.deepEqual(updated, ['publisher', 'series', 'fictionStatement.enabled']);
  assert.deepEqual(
    [forms.form.author, forms.form.subtitle, forms.form.publisher, forms.form.fictionStatement.enabled],
    ['Ben', 'Typing ', ' Low ', true],
  );
  assert.equal(start.fictionStatement.enabled, false, 'the forms given stay as they were');
  assert.deepEqual(Object.keys(detailsDiff(forms.start, forms.form).patch), ['subtitle', 'author', 'lccn']);

  const mine = resolveDetails({ ...forms, conflicts }, true);
  assert.deepEqual(detailsDiff(mine.start, mine.form).base.author, 'Cy');
  assert.equal(mine.form.author, 'Ben');
  const theirs = resolveDetails({ ...forms, conflicts }, false);
  assert.equal(theirs.form.author, 'Cy');
  assert.ok(!('author' in detailsDiff(theirs.start, theirs.form).patch));
});

test('values and labels as the writer reads them', () => {
  const person = (role: string, name: string, custom = '') => ({ role, name, custom });
  const cases: [DetailKey, unknown, string][] = [
    ['pcnReuse', false, 'Off'],
    ['language', 'cy', 'Welsh'],
    ['captionStyle.size', 9.5, '9.5 pt'],
    [
      'contributors',
      [person('editor', ' Ada '), person('custom', 'Ben', ' Maps '), person('custom', 'Cy'), person('x', '')],
      'Ada (Editor), Ben (Maps), Cy',
    ],
    ['isbns', [{ value: '978', type: 'ebook', custom: '' }], '978 (ebook)'],
    ['isbns', [], '(empty)'],
    ['title', ' ', '(empty)'],
    ['pcnNext', 0, '0'],
    ['chapterNumberStyle', 'words', 'Chapter One, Chapter Two…'],
    ['references.noteNumbering', 'part', 'From 1 on each part'],
    ['references.place', 'after', 'After a back-matter section'],
    ['references.place', 'constructor', 'constructor'],
    ['copyrightMisc', `a\n\n${'b'.repeat(79)}`, `a ${'b'.repeat(78)}…`],
  ];
  for (const [key, value, text] of cases) assert.equal(describeDetail(key, value), text);

  const names = (count: number) => detailNames(['author', 'subtitle', 'lccn', 'own', 'isbns'].slice(0, count));
  assert.deepEqual([0, 1, 2, 3, 4].map(names), [
    '',
    'Author name',
    'Author name and Subtitle',
    'Author name, Subtitle and LCCN',
    'Author name, Subtitle and 2 more details',
  ]);
});
