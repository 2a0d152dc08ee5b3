import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { SerialQueue } from '../../../src/main/library/queue.ts';

test('looks at one time do not disturb each other; a change that begins meanwhile has them taken again', async () => {
  const queue = new SerialQueue();
  const taken: string[] = [];
  const told: string[] = [];
  const look = (name: string) =>
    queue.observe(async () => {
      assert.ok(taken.push(name) < 20, 'without end');
      await sleep(5);
      return () => void told.push(name);
    });
  await Promise.all(['a', 'b', 'c'].map(look));
  assert.deepEqual(
    [taken, told],
    [
      ['a', 'b', 'c'],
      ['a', 'b', 'c'],
    ],
  );

  const looking = look('d');
  await sleep(1);
  await queue.run(() => assert.equal(told.length, 3));
  await looking;
  assert.deepEqual([taken.slice(3), told.slice(3)], [['d', 'd'], ['d']]);
});
