import assert from 'node:assert/strict';
import { test } from 'node:test';
import { proposeMerges } from '../../../src/shared/characters/matching.ts';

/** "id: Name, Alias, Alias"; an unnamed person has no alias and is in brackets. */
const cast = (...people: string[]) =>
  people.map((person) => {
    const [id = '', names = ''] = person.split(': ');
    const [name = '', ...aliases] = names.replace(/[[\]]/g, '').split(', ');
    return { id, name, aliases, unnamed: names.startsWith('[') };
  });

test('who may be one person is paired, and who is only called the same stays another one', () => {
  const cases: [book: string[], series: string[], proposed: string[]][] = [
    // Same ids first, then the first who is still free.
    [
      ['a: Jakob', 'c: Jakob'],
      ['b: Jakob', 'c: Jakob'],
      ['b (c)', 'c (b)'],
    ],
    [['a: Jakob', 'b: Jakob'], ['b: jakob'], ['not b', 'b']],
    [['a: Nell O’Hara'], ["n: Nell O'Hara"], ['n']],
    // A name that is the other one's alias tells enough, an alias of both does not, nor does a name that several go by.
    [['a: Annie'], ['l: Ann Lee, Annie'], ['l']],
    [['a: Ann Lee, Annie'], ['l: Annie'], ['l']],
    [['m: Anna Moser, Anna'], ['b: Anna Brandt, Anna'], ['not b']],
    [['a: Annie'], ['l: Ann Lee, Annie', 'k: Ann Kay, Annie'], ['not l (k)']],
    // Who bears the very name comes first, wherever they stand.
    [['a: Annie', 'l: Ann Lee'], ['x: Ann Lee, Annie'], ['not x', 'x']],
    [
      ['f: [The ferryman]', 'g: [A guard]'],
      ['f: [The ferryman]', 'g: Guard, A guard'],
      ['f', ''],
    ],
  ];
  for (const [book, series, proposed] of cases) {
    const said = proposeMerges(cast(...book), cast(...series)).map(
      ({ matchId, others, isSeparate }) =>
        `${isSeparate ? 'not ' : ''}${matchId ?? ''}${others.length ? ` (${others})` : ''}`,
    );
    assert.deepEqual(said, proposed, `${book} in ${series}`);
  }
});
