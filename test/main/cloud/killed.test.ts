import assert from 'node:assert/strict';
import { readdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { after, test } from 'node:test';
import { startGoogle } from '../../cloud/google.ts';
import { killAtWork, killCount } from '../kill.ts';
import { type Computer, computer, PASSWORD, using } from './computers.ts';

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());

const BOOKS = 6;
const chapters = Array.from({ length: 12 }, (_, n) => `c${n}`);
const shelf = Object.fromEntries(
  Array.from({ length: BOOKS }, (_, n) => [
    [
      `Book ${n}/book.json`,
      {
        id: `b00000000${n}`,
        title: `Book ${n}`,
        body: chapters.map((id) => ({ type: 'chapter', id, title: id, file: `chapters/${id}.md` })),
      },
    ],
    ...chapters.map((id) => [`Book ${n}/chapters/${id}.md`, `${id} of ${n}. `.repeat(2000)]),
    [`Book ${n}/images/photo.jpg`, Buffer.alloc(300_000, n)],
  ]).flat(),
);

/** Runs the sync of a computer in a program of its own, which is killed at some moment. */
async function syncAndKill({ root, name, settings }: Computer): Promise<void> {
  const base = dirname(root);
  const order = join(base, 'start.json');
  await writeFile(order, JSON.stringify({ name, base, settings, url: google.url }));
  await killAtWork(join(import.meta.dirname, 'syncOnce.ts'), [order], 1000);
}

test('a program killed while it sends or fetches books leaves none half, and the next one goes on', async (t) => {
  const desk = await computer(t, 'desk', using(google), shelf);
  const lap = await computer(t, 'lap', using(google));
  await desk.cloud.signIn();
  await desk.cloud.create({ password: PASSWORD, remember: true });
  for (let kill = 0; kill < killCount(6) / 2; kill++) await syncAndKill(desk);
  await desk.restart();
  assert.equal((await desk.cloud.sync()).state, 'ok');

  await lap.cloud.signIn();
  await google.fail({ how: 'forbidden', on: 'list', after: 1, times: 9 }); // it joins, and fetches nothing yet
  await lap.cloud.join({ password: PASSWORD, remember: true });
  await google.mend();
  const booksOf = async (computer: Computer) =>
    Object.entries(await computer.shelf()).filter(([path]) => path.startsWith('Book'));
  const whole = Object.fromEntries(await booksOf(desk));
  for (let kill = 0; kill < killCount(6) / 2; kill++) {
    await syncAndKill(lap);
    for (const book of (await readdir(lap.root)).filter((name) => name.startsWith('Book'))) {
      const files = (await booksOf(lap)).filter(([path]) => path.startsWith(`${book}/`));
      assert.equal(files.length, chapters.length + 2, book);
      for (const [path, text] of files) assert.equal(text, whole[path], path);
    }
  }
  await lap.restart();
  assert.equal((await lap.cloud.sync()).state, 'ok');
  assert.deepEqual(Object.fromEntries(await booksOf(lap)), whole);
});
