import assert from 'node:assert/strict';
import { test } from 'node:test';
import nspell from 'nspell';
import {
  applySpellingChange,
  cleanSpelling,
  editDistance,
  makeChecker,
  mergeSpelling,
  misspelledIn,
  placeOf,
  spellingIsEmpty,
  spellVariant,
} from '../../../src/shared/book/spelling/index.ts';
import { wordsIn } from '../../../src/shared/book/spelling/words.ts';

const engine = nspell('SET UTF-8\nTRY esianrtolcdugmphbyfvkwz', '5\nthe\neth\ncoast\nship\nsaw');

test('the words to check leave out addresses, numbers and capitals', () => {
  const cases: [text: string, words: string][] = [
    ['don’t rock\'n\'roll, "Über"-all', "don’t rock'n'roll Über all"],
    ['NASA saw A R2D2 in the 1990s', 'saw in the'],
    ['see https://example.org/teh?x=1, then WWW.teh.org now', 'see then now'],
    ['mail a.teh+b@mail-host.example.org. Done', 'mail Done'],
    ['half@home teh@', 'half home teh'],
  ];
  for (const [text, words] of cases) {
    const spans = wordsIn(text);
    assert.equal(spans.map(({ word }) => word).join(' '), words);
    for (const { word, from, to } of spans) assert.equal(text.slice(from, to), word);
  }
});

test('choices are stored clean: trimmed, straight, each once, in the order of a dictionary', () => {
  const place = { chapterId: 'a', word: 'don’t', before: `${'x'.repeat(30)}y`, after: `y${'x'.repeat(30)}` };
  const data = cleanSpelling({
    dictionary: ['zeal', ' äpple', 'apple', 'Apple', 'two words', 5, '', 'zeal ', `b${'b'.repeat(90)}`],
    ignored: [place, { ...place, word: "don't" }, { word: '' }, 'x'],
  });
  assert.deepEqual(data, {
    v: 1,
    dictionary: ['Apple', 'apple', 'äpple', 'b'.repeat(80), 'zeal'],
    ignoredWords: [],
    ignored: [{ chapterId: 'a', word: "don't", before: `${'x'.repeat(23)}y`, after: `y${'x'.repeat(23)}` }],
  });
  for (const value of [null, [], 'x']) assert.ok(spellingIsEmpty(cleanSpelling(value)));
});

test('changes apply in their fixed order', () => {
  const place = { chapterId: 'a', word: 'teh', before: '', after: '' };
  const start = applySpellingChange(null, { add: ' brine’s ', ignoreWord: 'teh', ignore: place });
  assert.deepEqual([start.dictionary, start.ignoredWords, start.ignored], [["brine's"], ['teh'], [place]]);
  assert.deepEqual(applySpellingChange(start), start);
  assert.deepEqual(applySpellingChange(start, { remove: { list: 'dictionary', word: 'brine’s' } }).dictionary, []);
  assert.deepEqual(applySpellingChange(start, { add: 'new ', remove: { list: 'dictionary', word: 'new' } }), start);
  assert.deepEqual(applySpellingChange(start, { unignore: { ...place, before: 'x' } }), start);
  assert.deepEqual(applySpellingChange(start, { unignore: place }).ignored, []);
  assert.deepEqual(applySpellingChange(start, { clearPlaces: true }).ignored, []);
});

test('of two computers, every addition and every removal counts', () => {
  const words = (text: string) => ({ dictionary: text.split(' ') });
  const cases: [base: string | null, local: string, remote: string, merged: string][] = [
    ['a b', 'a b c', 'a', 'a c'],
    ['a b', 'b', 'a b d', 'b d'],
    [null, 'b a', 'c a', 'a b c'],
    ['a', 'a b', 'a b', 'a b'],
  ];
  for (const [base, local, remote, merged] of cases) {
    assert.equal(mergeSpelling(base && words(base), words(local), words(remote)).dictionary.join(' '), merged);
  }
  const place = (word: string) => ({ chapterId: 'a', word, before: '', after: '' });
  const merged = mergeSpelling({ ignored: [place('x')] }, { ignored: [place('x'), place('y')] }, {});
  assert.deepEqual(merged.ignored, [place('y')]);
});

test('the checker joins the dictionary with the book’s own words', () => {
  const checker = makeChecker(engine, { dictionary: ['brindlewort', 'Oriel'], ignoredWords: ['hwaet'] });
  const correct = 'brindlewort Brindlewort brindlewort’s Oriel Oriel’S hwaet coast Coast coast’s'.split(' ');
  for (const word of correct) assert.ok(checker.correct(word), word);
  for (const word of ['oriel', 'teh', "teh's", 'constructor']) assert.ok(!checker.correct(word), word);
});

test('swapped letters are suggested first, then the book’s words, then the dictionary’s', () => {
  const stub = {
    correct: (word: string) => ['eth', 'the'].includes(word),
    suggest: () => ['the', 'tea', 'teh', 'ten', 'tech', 'tee'],
  };
  const checker = makeChecker(stub, { dictionary: ['Tehr', 'unlike'] });
  assert.deepEqual(checker.suggest('teh'), ['eth', 'the', 'Tehr', 'tea', 'ten', 'tech', 'tee']);
  assert.deepEqual(checker.suggest('teh', 2), ['eth', 'the']);
  assert.deepEqual(makeChecker(engine, null).suggest('cosat'), ['coast']);
});

test('an ignored place stays ignored while the text around it does, in its own chapter', () => {
  const text = 'The ship saw teh coast, teh ship.';
  const first = text.indexOf('teh');
  const ignored = [placeOf('one', text, first, first + 3)];
  const checker = makeChecker(engine, { ignored });
  const misspelled = (paragraph: string, chapterId: string) =>
    misspelledIn(checker, paragraph, chapterId).map(({ from }) => from);
  assert.deepEqual(misspelled(text, 'one'), [text.lastIndexOf('teh')]);
  assert.deepEqual(misspelled(text, 'two'), [first, text.lastIndexOf('teh')]);
  assert.deepEqual(misspelled(text.replace('saw', 'SAW'), 'one').length, 2);
  assert.deepEqual(misspelled(`Ship! ${text}`, 'one'), [`Ship! ${text}`.lastIndexOf('teh')]);
});

test('distances and variants', () => {
  const distances: [string, string, number][] = [
    ['teh', 'the', 1],
    ['flaw', 'lawn', 2],
    ['ABC', 'abc', 0],
    ['', 'abc', 3],
    ['ca', 'abc', 3],
  ];
  for (const [a, b, distance] of distances) assert.equal(editDistance(a, b), distance);
  assert.deepEqual(['en-NZ', 'fr-FR', '', undefined].map(spellVariant), ['en-GB', null, 'en-US', 'en-US']);
});
