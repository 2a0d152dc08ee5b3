import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type ManuscriptFacts, manuscriptWarnings } from '../../../src/shared/import/manuscriptCompare.ts';

test('a manuscript that looks like another book is told by its length, its title and its author', () => {
  const book: ManuscriptFacts = { words: 100_000, chapters: 10, title: 'Café Stories!', author: 'Ada Ebb' };
  const cases: [next: Partial<ManuscriptFacts>, warnings: string[]][] = [
    [{ words: 69_000 }, ['words']],
    [{ words: 71_000, chapters: 12 }, []],
    [{ chapters: 13 }, ['chapters']],
    [{ title: 'cafe stories', author: '' }, []],
    [{ words: 1, chapters: 1, title: 'Tide', author: 'A. Ebb' }, ['words', 'chapters', 'title', 'author']],
  ];
  for (const [next, warnings] of cases) {
    const found = manuscriptWarnings(book, { ...book, ...next });
    assert.deepEqual(
      found.map(({ kind }) => kind),
      warnings,
      JSON.stringify(next),
    );
  }
  assert.deepEqual(manuscriptWarnings({ ...book, chapters: 20 }, { ...book, chapters: 23 }), []);
});
