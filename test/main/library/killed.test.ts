import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { Library } from '../../../src/main/library/index.ts';
import { chapter } from '../../shared/book/trees.ts';
import { bookshelf } from './shelf.ts';

/** Raise it for a long run by hand: `KILLS=500`. */
const KILLS = Number(process.env.KILLS ?? 12);
const SHELVES = 4;

const words = Array.from({ length: 6 }, (_, n) => `Passage${n}`);

/** Lets a program change the bookshelf, and kills it in the middle. Gives what it had begun. */
async function changeAndKill(root: string): Promise<string> {
  const child = spawn(process.execPath, [join(import.meta.dirname, 'changesWithoutEnd.ts'), root]);
  let log = '';
  child.stdout.on('data', (text) => {
    log += text;
  });
  child.stderr.pipe(process.stderr);
  const closed = once(child, 'close');
  await Promise.race([once(child.stdout, 'data'), closed]);
  await sleep(Math.random() * 200);
  child.kill('SIGKILL');
  await closed;
  return log;
}

async function surviveKills(t: TestContext, kills: number): Promise<void> {
  const { root } = await bookshelf(t, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body: words.map(chapter) },
    ...Object.fromEntries(words.map((word) => [`Tide/chapters/${word}.md`, `${word} of the book.`])),
  });
  for (let round = 0; round < kills; round++) {
    const log = await changeAndKill(root);
    const library = new Library({ getRoot: () => root });
    await library.listBooks();
    await library.openBook('b1');
    const { texts, unread } = await library.loadAllChapters('b1');
    const book = Object.values(texts).join('\n');
    assert.deepEqual([words.filter((word) => !book.includes(word)), unread], [[], []], log);
  }
}

test('whatever the program is killed at, the book is there with every word', async (t) => {
  await Promise.all(Array.from({ length: SHELVES }, () => surviveKills(t, KILLS / SHELVES)));
});
