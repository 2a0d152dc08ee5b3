import assert from 'node:assert/strict';
import { test } from 'node:test';
import { playMonth } from './month.ts';

// `ROUNDS=200` plays so many long stories, and `SEED=7` begins with that one.
const { ROUNDS, SEED } = process.env;
const [count, days] = ROUNDS || SEED ? [Number(ROUNDS ?? 1), 50] : [2, 35];

test('whatever the writer or an agent does to a text, what stood there can be found for a month', async (t) => {
  const failures: string[] = [];
  for (let seed = Number(SEED ?? 1); count > 0 && seed < Number(SEED ?? 1) + count; seed++) {
    const failure = await playMonth(t, seed, days).then(
      () => '',
      (error) => `Seed ${seed}: ${error.message}`,
    );
    if (failure) failures.push(failure);
    if (ROUNDS) console.log(failure || `Seed ${seed} is fine.`);
  }
  assert.equal(failures.length, 0, failures.join('\n\n'));
});
