import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dropsUnkept, mdToBlocks } from '../../../../src/shared/book/markdown/index.ts';
import { blocksToMd } from './blocksToMd.ts';
import { randomFrom } from './roundTrip.ts';

const random = randomFrom(11);
const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;

/** In the patterns, `w` is a word of its own, `n` a label, `i` a piece of a sentence and `b` some blocks. */
const PIECES = [
  ...['w', 'w w', '*i*', '**i**', '~~i~~', '`w`', '<u>w</u>', '<!-- w -->', '&w;', 'w\\\nw', 'w  \nw', 'w\nw'],
  ...['[i](w "w")', '![i](images/w "w")', '![i]()', '[^n]', '[i][n]', '[n]', '[see w @w, w]', '<http://w.org>'],
];
const BLOCKS = [
  ...['i', 'i i', 'i, i', '# i', '#### i', 'i\n---', '> b', '- b', '7. b', '* * *', '\\newpage', '&nbsp;'],
  ...['![i](images/w.png)', '[^n]: i', '[^n]: i\n\n    i', '[^n]:', '[n]: w "w"', '[w]: <w> (w)', '---\nw: w\n---'],
  ...['```w\nw\n\nw\n```', '| w | w |\n|---|---|\n| w | w |', '    w\n    w', '<div class="w">\n\nw\n</div>', 'w\n: w'],
];

let words = 0;
const filled = (pattern: string, depth: number): string =>
  pattern.replace(/\b[wnib]\b/g, (sign) => {
    if (sign === 'n') return pick(['1', '2']);
    if (sign === 'w' || depth > 3) return `word${++words}`;
    if (sign === 'i') return filled(pick(PIECES), depth + 1);
    return blocks(depth + 1).replace(/\n(?=.)/g, pattern === '> b' ? '\n> ' : '\n   ');
  });
const blocks = (depth: number): string =>
  Array.from({ length: pick([1, 2, 3]) }, () => filled(pick(BLOCKS), depth)).join('\n\n');

test('what saving a chapter of another program would lose is noticed before', () => {
  const wordsOf = (md: string) => md.match(/word\d+/g) ?? [];
  for (let at = 0; at < 10_000; at++) {
    const md = blocks(0);
    const saved = blocksToMd(mdToBlocks(md, { refs: true }));
    const kept = new Set(wordsOf(saved));
    const lost = wordsOf(md).filter((word) => !kept.has(word));
    assert.ok(!lost.length || dropsUnkept(md, saved), `${lost} of\n${md}`);
  }
});
