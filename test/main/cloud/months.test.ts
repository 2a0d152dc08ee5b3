import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Deed, play, shortest, storyOf } from './months.ts';

// `ROUNDS=200` plays so many long stories, and `SEED=7` begins with that one. `SHORTEN=1` takes out of one that fails what
// it fails without, and `WITHOUT="remove,delete"` leaves some deeds out.
const { ROUNDS, SEED, SHORTEN, WITHOUT = '' } = process.env;
const [count, length] = ROUNDS || SEED ? [Number(ROUNDS ?? 1), 100] : [2, 40];
const seeds = Array.from({ length: count }, (_, at) => Number(SEED ?? 1) + at).values();

test('whatever months bring to a writer’s computers: all have the same in the end, and no word is lost', async (t) => {
  const failures: string[] = [];
  const worker = async () => {
    for (const seed of seeds) {
      const story = storyOf(seed, length, WITHOUT.split(',') as Deed[]);
      const first = await play(t, story);
      const failure = first && `Seed ${seed}:\n${SHORTEN ? await shortest(t, story, first) : first}`;
      if (failure) failures.push(failure);
      if (ROUNDS) console.log(failure || `Seed ${seed} is fine.`);
    }
  };
  await Promise.all([worker(), worker()]);
  assert.equal(failures.length, 0, failures.join('\n\n'));
});
