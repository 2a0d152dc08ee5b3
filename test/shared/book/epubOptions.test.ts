import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  BOOK_LANGUAGES,
  bookLanguage,
  cleanPictureDescriptions,
  DEFAULT_EPUB,
  epubShowsIsbns,
  isBookLanguage,
  languageLabel,
  mergeEpubOptions,
  pictureAlt,
  pictureDescription,
  undescribedPictures,
} from '../../../src/shared/book/epubOptions.ts';

test('stored options merge into complete and valid ones, in a fixed order', () => {
  for (const saved of [undefined, 'text', 7, [], {}]) assert.deepEqual(mergeEpubOptions(saved), DEFAULT_EPUB);
  const merged = mergeEpubOptions({
    other: 1,
    banner: false,
    titlePage: 0,
    showIsbns: 'yes',
    pictures: 'Small',
    sceneBreak: 'rule',
    opening: true,
  });
  assert.deepEqual(merged, { ...DEFAULT_EPUB, banner: false, sceneBreak: 'rule' });
  assert.deepEqual(Object.keys(merged), Object.keys(DEFAULT_EPUB));
});

test('ISBNs show when the book has one for its e-book, unless the writer chose', () => {
  const isbn = (type: string, value = '978') => ({ isbns: [{ type, custom: 'ebook', value }] });
  assert.ok(epubShowsIsbns(isbn('kindle')));
  assert.ok(!epubShowsIsbns(isbn('ebook', ' ')));
  assert.ok(!epubShowsIsbns(isbn('custom'), { showIsbns: null }));
  assert.ok(!epubShowsIsbns(isbn('kindle'), { showIsbns: false }));
});

test('picture descriptions are cleaned, and a decorative picture needs none', () => {
  const longest = `images/${'x'.repeat(293)}`;
  assert.deepEqual(
    cleanPictureDescriptions({
      'images/a.png': ' A  map\nof  tides ',
      'images/b.png': '',
      'Images/c.png': 'x',
      'images/d.png': 5,
      'images/e.png': `${'e'.repeat(999)}🌊`,
      [longest]: 'y',
      [`${longest}x`]: 'z',
    }),
    { 'images/a.png': 'A map of tides', 'images/b.png': '', 'images/e.png': 'e'.repeat(999), [longest]: 'y' },
  );
  const picture = (src: string, caption = '', found = true) => ({ src, caption, found });
  const descriptions = { a: 'A map', b: '' };
  assert.equal(pictureDescription(picture('a', 'Caption'), descriptions), 'A map');
  assert.equal(pictureDescription(picture('b', 'Caption'), descriptions), 'Caption');
  assert.equal(pictureAlt(picture('b'), descriptions), 'image');
  const pictures = [picture('a'), picture('b'), picture('c'), picture('d', 'Caption'), picture('e', '', false)];
  assert.deepEqual(undescribedPictures(pictures, descriptions), [picture('c')]);
  assert.equal(undescribedPictures(pictures).length, 3);
});

test('a book is in one of the languages offered, else in American English', () => {
  assert.equal(BOOK_LANGUAGES.length, 51);
  assert.ok(['pt-BR', 'zh-Hans', 'sr-Latn', 'nb'].every(isBookLanguage));
  assert.ok(!['en-us', 'en', 'pt', 'zh', 'sr', 'no', '', null].some(isBookLanguage));
  assert.equal(bookLanguage({ language: 'xx' }), 'en-US');
  assert.equal(bookLanguage(null), 'en-US');
  assert.equal(languageLabel('xx'), 'English (United States)');
  assert.equal(languageLabel('cy'), 'Welsh');
});
