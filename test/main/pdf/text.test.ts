import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { LayoutWord } from '../../../src/main/pdf/pages.ts';
import { SOFT } from '../../../src/main/pdf/text/hyphens.ts';
import { breakLines, hyphenatorFor, tokenize } from '../../../src/main/pdf/text/index.ts';
import { SUP_RISE, type TokenizeOptions } from '../../../src/main/pdf/text/words.ts';
import type { Run } from '../../../src/shared/book/types.ts';
import { measurer } from './proof.ts';

const M = measurer();
const size = 10;
const hyphenate = hyphenatorFor('en-US');

const words = (text: string | Run[], options: Partial<TokenizeOptions> = {}) =>
  tokenize(typeof text === 'string' ? [{ text }] : text, { size, M, ...options });
/** Words as text: "|" where a line may break without a space, "¶" for a forced break. */
const shown = (list: LayoutWord[]) =>
  list
    .map((word) => (word.br ? '¶' : word.pieces.map((piece) => piece.text).join('') + (word.noSpaceAfter ? '|' : ' ')))
    .join('')
    .trim();
const lines = (text: string | Run[], width: number, options = {}) =>
  breakLines(words(text), { width, size, M, hyphenate, ...options });
const texts = (text: string, width: number, options = {}) => lines(text, width, options).map((line) => line.text);

test('words end at spaces and where a line may break without one', () => {
  const cases: [string, string][] = [
    ['a\u00a0b  c\td', 'a\u00a0b c d'],
    ['The\u0002 end\u000b', 'The end'],
    ['one—two–three', 'one—|two–|three'],
    ['“But—” he said——and', '“But—” he said——|and'],
    ['—Hola “—and', '—Hola “—and'],
    ['wait . . . no', 'wait .\u00a0.\u00a0. no'],
    ['https://example.org/a', 'https://example.org/a'],
    ['「はい」と言った。', '「は|い」|と|言っ|た。'],
    ['“ภาษาไทยเป็น” ต่างๆ', '“ภาษา|ไทย|เป็น” ต่างๆ'],
  ];
  for (const [text, cut] of cases) assert.equal(shown(words(text)), cut);
  assert.equal(
    shown(words('https://example.org/a-b?c', { urls: true })),
    'https:/|/|example.|org/|a-|b?|c',
    'a long web address breaks in notes',
  );
  const french = shown(words('« Quoi ? » dit-il ; non.', { M: measurer('fr') }));
  assert.equal(french.replaceAll('\u00a0', '_'), '«_Quoi_?_» dit-il_; non.');
});

test('a word changes style inside, carries its note marker, and small capitals cover the first words', () => {
  const [word, next] = words([
    { text: 'bo' },
    { text: 'ld', b: true },
    { text: '12', sup: true, ref: 'n1' },
    { text: ' x' },
  ]);
  assert.ok(word && !word.br && next);
  assert.deepEqual(
    word.pieces.map(({ font, size, text, rise, ref }) => ({ font, size, text, rise, ref })),
    [
      { font: 'R', size: 10, text: 'bo', rise: undefined, ref: undefined },
      { font: 'B', size: 10, text: 'ld', rise: undefined, ref: undefined },
      { font: 'R', size: 6.2, text: '12', rise: size * SUP_RISE, ref: 'n1' },
    ],
  );
  const widthOf = (...markers: string[]) =>
    words(markers.map((text) => ({ text, sup: true, ref: text }))).reduce(
      (sum, one) => sum + (one.br ? 0 : one.width),
      0,
    );
  assert.ok(widthOf('1', '2') > widthOf('12') + 1, 'two notes at one place are not the twelfth');
  assert.equal(shown(words('Call me—now Ishmael', { smallCapsWords: 3 })), 'CALL ME—|NOW Ishmael');
  const italic = words([{ text: 'plain ' }, { text: 'slanted', i: true }], { invertItalic: true, face: 'K' });
  assert.deepEqual(
    italic.map((one) => !one.br && one.pieces[0]?.font),
    ['KI', 'KR'],
  );
});

test('hyphenation follows the language of the book', () => {
  const cases: [string, string, string | undefined][] = [
    ['en-US', 'supercalifragilisticexpialidocious', 'su-per-cal-ifrag-ilis-tic-ex-pi-ali-do-cious'],
    ['en-CA', 'declination', 'dec-li-na-tion'],
    ['en-AU', 'manuscript', 'ma-nu-script'],
    ['de', 'geschichten', 'ge-schich-ten'],
    ['fr-CA', 'histoire', 'his-toire'],
    ['ja', 'word', undefined],
    ['vi', 'word', undefined],
  ];
  for (const [lang, word, split] of cases) assert.equal(hyphenatorFor(lang)?.(word, '-'), split, lang);
});

test('a word is hyphenated only where the rules of a book allow it', () => {
  const narrow = (text: string) => texts(`${text} end`, 40)[0];
  assert.equal(narrow('declination,'), 'declina-');
  assert.equal(texts('declination, end', 40)[1], 'tion, end');
  assert.equal(texts('on declination end', 51)[0], 'on declina-');
  for (const text of ['Declination', 'don’tination', 'abcde', 'decli2nation']) {
    assert.ok(!lines(`on ${text} end`, 51).some((line) => line.hyphen), text);
  }
  assert.equal(narrow('“Declination”'), '“Declina-', 'a word wider than a line breaks where it can');
  assert.equal(narrow('Abcd-Efghijkl'), 'Abcd-', 'a double name breaks after its own hyphen');
  const german = { M: measurer('de'), hyphenate: hyphenatorFor('de') };
  assert.equal(texts('Alte Geschichten enden', 62, german)[0], 'Alte Geschich-', 'a capital begins every noun');
  const everywhere = (word: string) => [...word].join(SOFT);
  const long = 'abcdefghijklmnopqrstuvwxyzabcdefghijklmnopqrstuvwxyz end';
  const ends = lines(long, 30, { hyphenate: everywhere }).map((line) => line.hyphen);
  assert.deepEqual(ends.slice(0, 3), [true, true, false], 'never three hyphenated lines in a row');
  assert.ok(!lines('on declination', 51).some((line) => line.hyphen), 'the last word stays whole');
  const address = words('See https://example.org/declination/declination.html', { urls: true });
  for (const width of [40, 80, 120]) {
    const set = breakLines(address, { width, size, M, hyphenate });
    assert.ok(!set.some((line) => line.hyphen), 'a hyphen would make another web address');
  }
});

test('the marker of a note is never parted, nor does it begin a line', () => {
  const marked = words([
    { text: 'https://abcdefghijklmnopqrst' },
    { text: '12', sup: true, ref: 'n1' },
    { text: ' end' },
  ]);
  for (let width = 20; width < 150; width++) {
    const set = breakLines(marked, { width, size, M, hyphenate });
    const refs = set.flatMap((line) => line.refs ?? []);
    assert.deepEqual([refs, set.some((line) => line.pieces[0]?.ref)], [['n1'], false], `${width} points`);
  }
});

test('justified lines end at the right edge, and no line leaves the text block', () => {
  const text =
    'The Nantucketer, he alone resides and riots on the sea; he alone, in Bible language, goes down to it in ships; to and fro ploughing it as his own special plantation. ';
  const set = lines(text.repeat(3), 200, { firstIndent: 15 });
  const ends = set.map(({ pieces }) => {
    const last = pieces.at(-1)!;
    return last.x + M.width(last.font, last.size, last.text, last.cs);
  });
  for (const end of ends.slice(0, -1)) assert.ok(Math.abs(end - 200) < 0.001);
  assert.ok(ends.at(-1)! < 200);
  assert.equal(set[0]!.pieces[0]!.x, 15);
  assert.equal(
    set
      .map((line) => line.text)
      .join(' ')
      .replaceAll('- ', ''),
    text.repeat(3).trim(),
  );

  const welsh = 'Llanfairpwllgwyngyllgogerychwyrndrobwllllantysiliogogogoch';
  // The last one is what a picture pasted as text looks like.
  for (const overlong of [welsh, '東京'.repeat(30), 'fi7+'.repeat(50_000)]) {
    const broken = lines(`${overlong} end`, 60);
    assert.ok(broken.length > 2 && broken.every((line) => line.width <= 60.01), overlong.slice(0, 60));
    assert.equal(
      broken
        .map((line) => line.text)
        .join('')
        .replaceAll(/[ -]/g, ''),
      `${overlong}end`,
    );
  }
});

test('a page whose margins leave no room for text is set all the same', () => {
  assert.deepEqual(texts('one two', -5, { hyphenate: undefined }), ['o', 'n', 'e', 't', 'w', 'o']);
});

test('Japanese text breaks and spreads between its characters', () => {
  // The font has no such characters; each stands as wide as an empty box.
  const set = lines('「東京に行きました。」と Nantucket 言った。'.repeat(4), 112);
  for (const line of set.slice(0, -1)) {
    const last = line.pieces.at(-1)!;
    assert.ok(Math.abs(last.x + M.width(last.font, last.size, last.text) - 112) < 0.001);
    assert.doesNotMatch(line.text, /^[。」っ]|「$/);
  }
});

test('forced breaks end a line without justifying it', () => {
  const set = lines([{ br: true }, { text: 'one two' }, { br: true }, { br: true }, { text: 'three' }], 100, {
    firstIndent: 9,
  });
  assert.deepEqual(
    set.map((line) => [line.text, line.pieces[0]?.x]),
    [
      ['', undefined],
      ['one two', 0],
      ['', undefined],
      ['three', 0],
    ],
  );
  assert.equal(breakLines([], { width: 100, size, M, firstIndent: 9 })[0]?.width, 9);
});
