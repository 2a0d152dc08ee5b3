import assert from 'node:assert/strict';
import { test } from 'node:test';
import { menuPlace } from '../../src/window/kit/menuPlace.ts';
import { Pause } from '../../src/window/kit/pause.ts';
import { timeAgo } from '../../src/window/kit/timeAgo.ts';
import { withNotice } from '../../src/window/kit/toast.ts';

test('a menu stays inside the window and beside its button', () => {
  const screen = { width: 1000, height: 600 };
  const menu = { width: 210, height: 300 };
  const button = (left: number, top: number) => ({ left, top, right: left + 30, bottom: top + 30 });
  const cases = [
    { at: button(500, 100), align: 'right', place: { x: 320, y: 134 } },
    { at: button(500, 100), align: 'left', place: { x: 500, y: 134 } },
    { at: button(10, 100), align: 'right', place: { x: 8, y: 134 } },
    { at: button(960, 100), align: 'left', place: { x: 782, y: 134 } },
    { at: button(500, 259), align: 'left', place: { x: 534, y: 259 } }, // one pixel too low for below, and no room above
    { at: button(500, 290), align: 'right', place: { x: 286, y: 290 } },
    { at: button(960, 300), align: 'left', place: { x: 746, y: 292 } },
    { at: button(500, 500), align: 'left', place: { x: 500, y: 196 } },
  ] as const;
  for (const { at, align, place } of cases) assert.deepEqual(menuPlace(at, menu, screen, align), place);
  assert.equal(menuPlace(button(100, 0), menu, { width: 200, height: 600 }, 'right').x, 8);
  const narrow = menuPlace(button(100, 300), menu, { width: 300, height: 600 }, 'left');
  assert.deepEqual(narrow, { x: 82, y: 8, maxHeight: 288 });
});

test('how long ago something happened', (t) => {
  const now = Date.parse('2026-03-31T12:00:00Z');
  t.mock.timers.enable({ apis: ['Date'], now });
  const minute = 60;
  const hour = 60 * minute;
  const cases: [number, string][] = [
    [-500, 'just now'],
    [44, 'just now'],
    [45, '1 minute ago'],
    [89 * minute, '1 hour ago'],
    [90 * minute, '2 hours ago'],
    [35 * hour, '1 day ago'],
    [36 * hour, '2 days ago'],
    [30 * 24 * hour, new Date('2026-03-01T12:00:00Z').toLocaleDateString()],
  ];
  for (const [seconds, text] of cases) assert.equal(timeAgo(new Date(now - seconds * 1000).toISOString()), text);
  assert.equal(timeAgo(''), '');
});

test('what waits for a pause happens once, so long after it was last asked for', (t) => {
  let now = 0;
  t.mock.timers.enable({ apis: ['setTimeout'] });
  t.mock.method(performance, 'now', () => now);
  const done: number[] = [];
  const pause = new Pause(() => done.push(now));
  const pass = (ms: number) => {
    for (const end = now + ms; now < end; ) {
      now++;
      t.mock.timers.tick(1);
    }
  };
  for (let key = 0; key < 9; key++) {
    pause.begin(100);
    pass(70);
  }
  pass(1000);
  assert.deepEqual(done, [8 * 70 + 100]);
  pause.begin(500);
  pause.begin(20); // sooner after all
  pass(1000);
  assert.deepEqual(done.slice(1), [1630 + 20]);
  pause.begin(20);
  pause.cancel();
  pass(1000);
  assert.equal(done.length, 2);
});

test('a notice that waits for the writer gives way to no other, nor moves when one goes', () => {
  const after = (...notices: string[]) => {
    let shown: { message: string; isKept: boolean }[] = [];
    for (const message of notices) shown = withNotice(shown, { message, isKept: message === message.toUpperCase() });
    return shown.map(({ message }) => message).join(' ');
  };
  assert.equal(after('a', 'b', 'c', 'd'), 'b c d');
  assert.equal(after('a', 'b', 'a', 'c'), 'b a c');
  assert.equal(after('TEXT', 'b', 'c', 'd'), 'c d TEXT');
  assert.equal(after('TEXT', 'b', 'OTHER', 'MORE', 'e', 'f'), 'f TEXT OTHER MORE');
});
