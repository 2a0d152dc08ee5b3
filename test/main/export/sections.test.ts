import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bookSections } from '../../../src/main/export/bookSections.ts';
import { loadPictures } from '../../../src/main/export/loadPictures.ts';
import { withSeriesPage } from '../../../src/main/export/series.ts';
import { CHAPTERS, PROOF_ID, PROOF_TITLE, proofBook } from '../../fixtures/proofBook.ts';
import { bookshelf } from '../library/shelf.ts';
import { proof } from './proof.ts';

test('a book is one list of sections, each with its heading and its text', async (t) => {
  const { manifest, texts, options } = await proof(t);
  const sections = bookSections(manifest, texts, options.notes, options.refs);
  assert.deepEqual(
    sections.map(({ kind, heading, part }) => `${kind} ${part?.at(-1) ?? '-'} ${heading}`),
    [
      'front - Dedication',
      'part 1 Part One: Ebb',
      'chapter 1 Chapter 1: What to Take',
      'chapter 1 Chapter 2: The Tide Tables',
      'part 2 Part Two: Flood',
      'chapter 2 Chapter 1',
      'chapter 2 ',
      'chapter 2 Chapter 2: Charts & Soundings',
      'chapter - Chapter 3: Last Orders',
      'back - Afterword',
      'notes - Notes',
      'sources - Bibliography',
    ],
  );
  const commented = sections.find(({ id }) => id === CHAPTERS.comments)!.blocks.filter(({ notes }) => notes);
  assert.deepEqual(
    commented.map(({ type, list, quote, notes }) => [type, Boolean(list), quote, notes?.[0]?.id]),
    [
      ['h', false, false, 'n1'],
      ['p', true, false, 'n2'],
      ['p', false, true, 'n3'],
    ],
  );
  const markers = (refs: typeof options.refs) =>
    bookSections(manifest, texts, null, refs).flatMap(({ blocks }) =>
      blocks.flatMap(({ runs }) => runs.filter((run) => (run.text === undefined ? !run.br : run.ref))),
    ).length;
  assert.deepEqual([markers(options.refs), markers(null)], [5, 0]);
});

test('pictures are read once, and only from among the book’s own', async (t) => {
  const { at, put } = await bookshelf(t, await proofBook());
  await put({ [`${PROOF_TITLE}/notes.png`]: 'no picture', [`${PROOF_TITLE}/images/old.gif`]: 'GIF89a\x01\0\x01\0' });
  const sources = ['arrow.png', 'none.png', '../notes.png', 'old.gif', 'arrow.png', 'chart.png'];
  const texts = Object.fromEntries(sources.map((name, n) => [`c${n}`, `![](images/${name})`]));
  const pictures = await loadPictures(at(PROOF_TITLE), { ...texts, last: '![](/etc/hostname)' });
  assert.deepEqual(
    Array.from(pictures, ([src, picture]) => [src, picture && [picture.n, picture.type, picture.w, picture.h]]),
    [
      ['images/arrow.png', [1, 'png', 300, 400]],
      ['images/none.png', null],
      ['images/../notes.png', null],
      ['images/old.gif', null],
      ['images/chart.png', [5, 'png', 600, 400]],
      ['/etc/hostname', null],
    ],
  );
});

test('a series puts its page into its books’ exports, and into no file', async (t) => {
  const { library, options } = await proof(t);
  const { characters } = library;
  const other = await library.createBook({ title: 'Harbour *One*', author: 'Someone Else' });
  const series = await characters.createSeries('Long Tide');
  await characters.addBookToSeries(other.id, series.id, { number: '1' });
  await characters.addBookToSeries(PROOF_ID, series.id, { number: '2' });
  const read = async () => {
    const { manifest, texts } = await library.loadAllChapters(PROOF_ID);
    return { before: manifest, ...(await withSeriesPage(library, PROOF_ID, manifest, texts)) };
  };
  const without = await read();
  assert.equal(without.manifest, without.before, 'a series has no page until the writer wants one');

  for (const place of ['front', 'back'] as const) {
    await characters.setSeriesPage(series.id, { enabled: true, place, toc: true, blurb: 'Read *in* order.' });
    const { manifest, texts, before } = await read();
    const page = place === 'front' ? manifest.front[0]! : manifest.back.at(-1)!;
    assert.deepEqual([page.title, page.toc, page.seriesPage], ['Long Tide', true, true]);
    assert.equal(manifest.front.length + manifest.back.length, before.front.length + before.back.length + 1);
    const sections = bookSections(manifest, texts, null, options.refs);
    const section = sections.at(place === 'front' ? 0 : -1)!;
    assert.deepEqual([section.id, section.toc], [page.id, true], 'it is the first of all, or the last');
    const words = section.blocks.map(({ runs }) => runs.map(({ text }) => text).join('')).join('\n');
    assert.match(words, /^Read \*in\* order\.\n.*Harbour \*One\*.*\n.*Harbour #2/);
  }
});
