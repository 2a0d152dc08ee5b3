import assert from 'node:assert/strict';
import { test } from 'node:test';
import { canon, same } from '../../../src/shared/book/json.ts';

test('equality sees members in any order, and types and list order exactly', () => {
  const equal: [unknown, unknown][] = [
    [
      { a: 1, b: { c: [2], d: null } },
      { b: { d: null, c: [2] }, a: 1 },
    ],
    [{ a: undefined }, {}],
    [undefined, undefined],
    [[undefined], [null]],
  ];
  const different: [unknown, unknown][] = [
    [2, '2'],
    [null, undefined],
    [{ a: null }, {}],
    [
      [1, 2],
      [2, 1],
    ],
    [[], {}],
    ['null', null],
    [{}, { toString: 'a' }],
    [{ a: 1 }, { b: 1 }],
    [JSON.parse('{"__proto__": {}}'), {}],
  ];
  for (const [a, b] of equal) assert.ok(same(a, b), canon(a));
  for (const [a, b] of different) assert.ok(!same(a, b), canon(a));
  assert.equal(canon({ b: [{ z: 1, y: '"' }], a: true }), '{"a":true,"b":[{"y":"\\"","z":1}]}');
});
