import assert from 'node:assert/strict';
import { test } from 'node:test';
import { boundsFor, boundsVisible } from '../../src/shell/placement.ts';

const display = { left: 0, top: 0, width: 900, height: 700 };

test('a place is used when a writer could take hold of the window there', () => {
  const at = (left: number, top: number) => boundsVisible({ left, top, width: 960, height: 600 }, [display]);
  for (const [left, top, usable] of [
    [799, 0, true],
    [800, 0, false],
    [-859, 0, true],
    [-860, 0, false],
    [0, -10, true],
    [0, -11, false],
    [0, 649, true],
    [0, 650, false],
  ] as const)
    assert.equal(at(left, top), usable, `${left}, ${top}`);
  assert.equal(boundsVisible({ width: 960, height: 600 }, [display]), false);
  assert.equal(boundsVisible({ left: 0, top: 0 }, [display]), false);
});

test('without a usable place a window opens in the middle of a display', () => {
  const second = { left: 900, top: 100, width: 1000, height: 800 };
  const size = { width: 600, height: 400 };
  const gone = { ...size, left: 5000, top: 20 };
  assert.deepEqual(boundsFor(gone, undefined, [display, second]), { ...size, left: 150, top: 150 });
  const near = { left: 850, top: 200, width: 600, height: 400 };
  assert.deepEqual(boundsFor(size, near, [display, second]), { ...size, left: 1100, top: 300 });
  assert.deepEqual(boundsFor({ width: 2000, height: 400 }, undefined, [display]), {
    left: 0,
    top: 150,
    width: 900,
    height: 400,
  });
});
