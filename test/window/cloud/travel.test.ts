import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SyncProgress } from '../../../src/shared/cloud/types.ts';
import { columnOf, heightOf, isUsable, type Travel, travelOn } from '../../../src/window/cloud/picture/travel.ts';

const at = (before: Travel | undefined, booksDone: number, bytesDone: number, more: Partial<SyncProgress> = {}) =>
  travelOn(before, {
    direction: 'up',
    booksTotal: 4,
    booksDone,
    filesTotal: 40,
    filesDone: 0,
    bytesTotal: 800,
    bytesDone,
    title: '',
    ...more,
  });

const height = (...where: Parameters<typeof heightOf>) => Math.round(heightOf(...where) * 10) / 10;

test('a book comes nearer to its place, and is there only when it is done', () => {
  let travel = at(undefined, 1, 300); // it began at 200, and the rest shares 600 bytes
  assert.equal(travel.share, 0.5);
  assert.equal(height(travel, 1, false), 62.8);
  assert.equal(height(travel, 1, true), 122 - 34);
  assert.equal(height(travel, 0, false), 32);

  travel = at(travel, 2, 500); // the next one begins here
  assert.deepEqual([travel.share, travel.doneAtFirst], [0, 1]);
  travel = at(travel, 2, 900);
  assert.equal(travel.share, 1);
  assert.equal(height(travel, 2, false), 37.6);

  travel = at(travel, 0, 0, { direction: 'down' }); // another run
  assert.deepEqual([travel.doneAtFirst, heightOf(travel, 0, true)], [0, 32 + 34]);
});

test('books beyond six share the seventh column', () => {
  const travel = at(undefined, 8, 0, { booksTotal: 10 });
  assert.deepEqual(
    [0, 5, 6, 9].map((index) => columnOf(travel, index)),
    [80, 280, 320, 320],
  );
  assert.equal(columnOf(at(undefined, 0, 0, { booksTotal: 1 }), 0), 200);
});

test('numbers that say nothing draw nothing strange', () => {
  assert.ok(!isUsable(null));
  assert.ok(!isUsable({ booksTotal: Number.NaN } as SyncProgress));
  const travel = at(undefined, Number.NaN, Number.NaN, { bytesTotal: Number.NaN, filesTotal: 0 });
  assert.deepEqual([travel.done, travel.share], [0, 0]);
  assert.equal(at(undefined, 9, 800).done, 4);
});
