import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  citationKeys,
  citationToMd,
  composeSuffix,
  isCitationKey,
  parseCitation,
  parseLocator,
} from '../../../src/shared/book/citations.ts';
import type { LocatorParts } from '../../../src/shared/book/types.ts';

test('citations read as their items, and anything else as none', () => {
  const item = (key: string, prefix = '', suffix = '', suppressAuthor = false) => ({
    key,
    prefix,
    suffix,
    suppressAuthor,
  });
  const cases: [text: string, items: ReturnType<typeof item>[] | undefined][] = [
    ['@brenmoor1697, p. 4; see @tolvane1678', [item('brenmoor1697', '', ', p. 4'), item('tolvane1678', 'see')]],
    ['see -@a, 4 ', [item('a', 'see', ', 4', true)]],
    ['@a.b.', [item('a.b', '', '.')]],
    ['@a:3', [item('a:3')]],
    ['see \\@home @a', [item('a', 'see \\@home')]],
    ['@a, p. 4\\; 5', [item('a', '', ', p. 4\\; 5')]],
    ['@a, b@c @d', [item('a', '', ', b@c @d')]],
    ...['', '@a;', '@a; ; @b', '@ a', 'see x@y and @a', 'x-@a', '@a [b', '@a]', 'a\\'].map(
      (text): [string, undefined] => [text, undefined],
    ),
  ];
  for (const [text, items] of cases) assert.deepEqual(parseCitation(text), items, text);
  assert.deepEqual(['a', '_1', 'Ünal:99', 'a b', 'a.', '.a', ''].filter(isCitationKey), ['a', '_1', 'Ünal:99']);
});

test('a citation is written as it was read, without items that name no source', () => {
  for (const text of ['see -@a, 4; @b', '@a: x', '@a.b, *c*'])
    assert.equal(citationToMd(parseCitation(text)!), `[${text}]`);
  const [a] = parseCitation('@a')!;
  assert.equal(
    citationToMd([
      { ...a!, suffix: 'word' },
      { ...a!, key: 'no key' },
    ]),
    '[@a word]',
  );
  assert.equal(citationToMd([{ ...a!, key: 'no key' }]), '');
  assert.equal(
    citationToMd([{ ...a!, prefix: 'see\\\n  also', suffix: ', in\n- full\\*' }]),
    '[see also @a, in - full\\*]',
  );
  assert.equal(citationToMd([{ ...a!, prefix: '^x\\]: y' }]), '[\\^x\\]: y @a]');
  assert.deepEqual(citationKeys(parseCitation('@b; @a; @b')!), ['b', 'a']);
});

test('volume and locator are read out of a suffix', () => {
  const cases: [suffix: string, volume: string, label: string, locator: string, rest: string][] = [
    ['civil war', '', '', '', 'civil war'],
    ['42', '', 'page', '42', ''],
    ['xiv, 3', '', '', '', 'xiv, 3'],
    ['p. xiv, 3', '', 'page', 'xiv, 3', ''],
    ['p42', '', 'page', '42', ''],
    ['§3', '', 'section', '3', ''],
    ['pageant 4', '', '', '', 'pageant 4'],
    ['PP. 42 – 44, mid-chapter', '', 'page', '42 – 44', 'mid-chapter'],
    ['p. 42, 3rd edition', '', 'page', '42, 3rd', 'edition'],
    ['vol. 2, pp. 42–44, with changes', '2', 'page', '42–44', 'with changes'],
    ['vol. 2, 42', '2, 42', '', '', ''],
    ['p. 42.', '', 'page', '42', '.'],
    ['p. {chapter \\} three}\\; x', '', 'page', 'chapter } three', '; x'],
    ['vol. one, fol. 12r', '', '', '', 'vol. one, fol. 12r'],
  ];
  for (const [suffix, volume, label, locator, rest] of cases)
    assert.deepEqual(parseLocator(`, ${suffix}`), { volume, label, locator, rest }, suffix);
});

test('a suffix reads back as the parts that it was written from', () => {
  const cases: [parts: Partial<LocatorParts>, suffix: string][] = [
    [{ locator: '42' }, ', p. 42'],
    [{ label: 'page', locator: '33, 35' }, ', pp. 33, 35'],
    [{ label: 'line', locator: '5' }, ', l. 5'],
    [{ label: 'section', locator: '3-4' }, ', secs. 3-4'],
    [{ volume: 'II' }, ', vol. II'],
    [{ locator: 'chapter 3 intro' }, ', p. {chapter 3 intro}'],
    [{ locator: '42.' }, ', p. {42.}'],
    [{ rest: 'see [note]; more' }, ', see \\[note\\]\\; more'],
    [{ locator: 'a; b] {c' }, ', p. {a\\; b\\] \\{c}'],
    // Words that begin with a number would join the value before them.
    [{ volume: '2', locator: '4', rest: '3rd edition' }, ', vol. 2, p. {4}, 3rd edition'],
    [{}, ''],
  ];
  for (const [parts, suffix] of cases) {
    assert.equal(composeSuffix(parts), suffix);
    const label = parts.locator ? 'page' : '';
    assert.deepEqual(parseLocator(suffix), { volume: '', locator: '', rest: '', label, ...parts });
    assert.ok(!suffix || parseCitation(`@key${suffix}`), suffix);
  }
});
