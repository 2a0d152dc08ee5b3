import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mdToBlocks } from '../../../src/shared/book/markdown/index.ts';
import type { Manifest, TextRun } from '../../../src/shared/book/types.ts';
import { prepareReferences } from '../../../src/shared/references/prepare.ts';

const chapter = (id: string) => ({ type: 'chapter', id, title: id, file: '' });
const book = (references: object): Manifest =>
  ({
    front: [],
    body: [chapter('a'), { type: 'part', id: 'p', title: 'Sea', chapters: [chapter('b'), chapter('c')] }],
    back: [chapter('z')],
    references: { notes: true, ...references },
  }) as unknown as Manifest;

const note = (...texts: string[]) => texts.map((text, at) => `Word.[^${at}]\n\n[^${at}]: ${text}`).join('\n\n');
const texts = { a: note('A1', 'A2'), b: note('B1'), c: note('C1', 'C2'), z: note('Z1') };
const markers = (references: object) =>
  Array.from(prepareReferences(book(references), texts)!.notes.values(), (one) => one.marker).join(' ');

/** A chapter as it prints: markers in "^", each run with marks in brackets. */
const printed = (source: string, references: object, markerOf?: (id: string) => string) => {
  const refs = prepareReferences(book(references), { a: source })!;
  return refs
    .apply('a', mdToBlocks(source, { refs: true }), markerOf)
    .map(({ runs }) =>
      (runs as TextRun[]).map(({ text, sup, i }) => (sup ? `^${text}^` : i ? `<${text}>` : text)).join(''),
    )
    .join('\n');
};

test('notes count from 1 by chapter, part, section or through the book', () => {
  assert.equal(markers({ noteNumbering: 'book' }), '1 2 3 4 5 6');
  assert.equal(markers({ noteNumbering: 'chapter', noteMarkers: 'letters' }), 'a b a a b a');
  assert.equal(markers({ noteNumbering: 'part' }), '1 2 1 2 3 1');
  assert.equal(prepareReferences(book({ notes: false }), texts), null);
});

test('the Notes section has a heading wherever the numbers start again', () => {
  const groups = (noteNumbering: string) =>
    prepareReferences(book({ notePlacement: 'back', noteNumbering }), texts)!.back!.groups.map(
      ({ heading, notes }) => `${heading}: ${notes.join(' ')}`,
    );
  assert.deepEqual(groups('book'), ['null: n1 n2 n3 n4 n5 n6']);
  assert.deepEqual(groups('part'), ['Chapter 1: a: n1 n2', 'Part One: Sea: n3 n4 n5', 'z: n6']);
});

test('markers follow the punctuation, and what is left out leaves no space', () => {
  const source = 'Said ‘so *there [@key]*.’ [^1], he did [@key, p. 4].\n\n[^1]: See [@key].';
  const inNotes = { citations: true, format: 'chicago-notes' };
  assert.equal(printed(source, inNotes), 'Said ‘so <there><.’>^1^^2^, he did.^3^');
  assert.equal(
    printed(source, { citations: true, format: 'apa' }),
    'Said ‘so <there ><[@key]>.’^1^, he did [@key, p. 4].',
  );
  assert.equal(printed(source, {}), 'Said ‘so <there>.’^1^, he did.');
  assert.equal(
    printed('a[^1]\n\n[^1]: x', {}, () => '†'),
    'a^†^',
  );
  const { notes } = prepareReferences(book(inNotes), { a: source })!;
  assert.deepEqual(
    Array.from(notes.values(), ({ paras }) => paras[0]?.map((run) => run.text).join('')),
    ['[@key]', 'See [@key].', '[@key, p. 4]'],
  );
});
