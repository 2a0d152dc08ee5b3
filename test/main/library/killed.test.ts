import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import { Library } from '../../../src/main/library/index.ts';
import { chapter } from '../../shared/book/trees.ts';
import { killAtWork, killCount } from '../kill.ts';
import { bookshelf } from './shelf.ts';

const words = Array.from({ length: 6 }, (_, n) => `Passage${n}`);

/** Shares the kills among four bookshelves at a time. */
async function onFourShelves(kills: number, survive: (kills: number) => Promise<void>): Promise<void> {
  await Promise.all(Array.from({ length: 4 }, () => survive(Math.ceil(kills / 4))));
}

test('a save that is killed leaves the old text or the new one, whole', (t) =>
  onFourShelves(killCount(8), async (kills) => {
    const { root, read } = await bookshelf(t, {
      'Tide/book.json': { id: 'b1', title: 'Tide', body: [{ ...chapter('c1'), file: 'one.md' }] },
      'Tide/one.md': '0 ',
    });
    let next = 1;
    for (let round = 0; round < kills; round++) {
      const reported = await killAtWork(join(import.meta.dirname, 'savesWithoutEnd.ts'), [root, `${next}`], 30);
      const saved = Number(reported.trim().split('\n').at(-1));
      const text = await read('Tide/one.md');
      const found = Number(text.split(' ', 1)[0]);
      assert.ok(found === saved || found === saved + 1, `save ${saved} was reported, ${found} found`);
      assert.equal(text, `${`${found} `.repeat(30_000).trimEnd()}\n`);
      next = found + 1;
    }
  }));

test('whatever the program is killed at, the book is there with every word', (t) =>
  onFourShelves(killCount(12), async (kills) => {
    const { root } = await bookshelf(t, {
      'Tide/book.json': { id: 'b1', title: 'Tide', body: words.map(chapter) },
      ...Object.fromEntries(words.map((word) => [`Tide/chapters/${word}.md`, `${word} of the book.`])),
    });
    for (let round = 0; round < kills; round++) {
      const begun = await killAtWork(join(import.meta.dirname, 'changesWithoutEnd.ts'), [root], 200);
      const library = new Library({ getRoot: () => root });
      await library.listBooks();
      await library.openBook('b1');
      const { texts, unread } = await library.loadAllChapters('b1');
      const book = Object.values(texts).join('\n');
      assert.deepEqual([words.filter((word) => !book.includes(word)), unread], [[], []], begun);
    }
  }));
