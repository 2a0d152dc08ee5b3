import assert from 'node:assert/strict';
import { test } from 'node:test';
import { exportReferences } from '../../../src/main/references/exportReferences.ts';
import { cslFor } from '../../../src/main/references/styles.ts';
import { mdToBlocks } from '../../../src/shared/book/markdown/index.ts';
import { bookshelf } from '../library/shelf.ts';

const text = 'So it is [@smith, p. 4] and [@gone].';
const source = (year: number) => ({
  ...{ id: 'smith', type: 'book', title: 'Tide', author: [{ family: 'Smith' }] },
  issued: { 'date-parts': [[year]] },
});

test('exports print citations with the sources that the book has now, on another thread', async (t) => {
  const shelf = await bookshelf(t, {
    'Sea/book.json': {
      ...{ id: 'sea', title: 'Sea', language: 'en-AU', references: { citations: true, format: 'apa' } },
      body: [{ type: 'chapter', id: 'one', title: 'One', file: 'chapters/one.md' }],
    },
    'Sea/chapters/one.md': text,
    'Sea/sources.json': [source(1999)],
  });
  const { manifest, texts } = await shelf.library.loadAllChapters('sea');
  const printed = async (references = manifest.references) => {
    const refs = await exportReferences(shelf.library, 'sea', { ...manifest, references }, texts);
    const [block] = refs?.apply('one', mdToBlocks(text, { refs: true })) ?? [];
    return { missing: refs?.missing, text: block?.runs.map((run) => run.text).join('') };
  };
  assert.deepEqual(await printed(), { missing: ['gone'], text: 'So it is (Smith, 1999, p. 4) and (gone?).' });
  await shelf.put({ 'Sea/sources.json': [source(2001)] });
  const [again, both] = await Promise.all([printed(), printed({ ...manifest.references!, format: 'ieee' })]);
  assert.equal(again.text, 'So it is (Smith, 2001, p. 4) and (gone?).');
  assert.equal(both.text, 'So it is [1, p. 4] and (gone?).');
  assert.equal((await printed({ ...manifest.references!, citations: false })).text, undefined);
});

test('every format has its style, and books of one locale share it', async () => {
  const { style, locale, format } = await cslFor('none of them', 'en-NZ');
  assert.equal(format, 'chicago-notes');
  assert.match(style, /^<\?xml[^>]*>\s*<style [^>]*class="note"/);
  assert.match(locale, /xml:lang="en-GB"/);
  assert.equal((await cslFor('chicago-notes', 'en-AU')).style, style);
});
