import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import { runCourse } from '../../../src/main/splash/course.ts';

/** A clock that jumps from one awaited moment to the next. */
function makeClock() {
  const awaited: { time: number; come: () => void }[] = [];
  let now = 0;
  return {
    seconds: () => now / 1000,
    after: (time: number) => new Promise<void>((come) => awaited.push({ time: now + time, come })),
    async runUntil(work: Promise<unknown>): Promise<void> {
      let isOver = false;
      void work.then(() => {
        isOver = true;
      });
      for (;;) {
        await turn();
        if (isOver) return;
        const next = awaited.sort((a, b) => a.time - b.time).shift()!;
        now = next.time;
        next.come();
      }
    },
  };
}

const NEVER = 1000;

test('the start-up screen stays until its answer can be read, and holds up nobody', async () => {
  // In seconds: the page loads, the check for updates is over, the writer goes on; Continue is offered, the screen ends.
  for (const [loads, checks, goesOn, offered, ends] of [
    [0.5, 0, NEVER, 0.5, 5.5],
    [0.5, 2, NEVER, 2, 7],
    [0.5, 20, NEVER, 7, 25],
    [0.5, NEVER, 9, 7, 9],
    [0.5, 1, 3.5, 1, 3.5],
    [NEVER, 2, NEVER, undefined, 7],
    [-0.5, 2, NEVER, undefined, 2], // fails to load
    [-0.5, 9, NEVER, undefined, 7],
  ] as const) {
    const { after, runUntil, seconds } = makeClock();
    let offeredAt: number | undefined;
    const course = runCourse(
      {
        loaded: after(Math.abs(loads) * 1000).then(() => assert(loads > 0)),
        checked: after(checks * 1000).then(() => assert.fail('no server')),
        goesOn: after(goesOn * 1000),
        offerContinue() {
          offeredAt = seconds();
        },
      },
      after,
    );
    await runUntil(course);
    assert.deepEqual([offeredAt, seconds()], [offered, ends], `${loads}, ${checks}, ${goesOn}`);
  }
});
