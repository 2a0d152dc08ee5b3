import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildDocumentXml } from '../../../src/main/export/docx/document.ts';
import { notesPartXml } from '../../../src/main/export/docx/package.ts';
import { buildEpubBook } from '../../../src/main/export/epub/epubBook.ts';
import { buildOdt } from '../../../src/main/export/odt/package.ts';
import { manifest } from '../pdf/proof.ts';
import { unzipped } from './unzipped.ts';

const book = manifest({
  title: 'Two Ways',
  body: [
    { type: 'chapter', id: 'a', title: 'One' },
    { type: 'chapter', id: 'b', title: 'מי שם?', unnumbered: true },
  ],
});
const TEXTS = {
  a: 'He said שלום and left.\n\nהוא קרא את Hamlet אתמול.\n\nשלום עולם (1984).\n\n- **עולם**\n',
  b: '## איפה?\n',
};
const HEADINGS = ['מי שם?', 'איפה?'];

/** The words of each paragraph that a document says is read from right to left. */
const marked = (xml: string, paragraph: RegExp): string[] =>
  Array.from(xml.matchAll(paragraph), ([, content]) => content!.replaceAll(/<[^>]+>/g, ''));

test('readers and word processors are told which paragraphs are read from right to left', async () => {
  const words = ['הוא קרא את Hamlet אתמול.', 'שלום עולם (1984).', 'עולם'];
  const { data } = await buildEpubBook(book, TEXTS, {}, new Map());
  const pages = [...(await unzipped(data)).values()].join();
  assert.deepEqual(marked(pages, /<(?:p|h\d)[^>]* dir="rtl">(.*?)<\/(?:p|h\d)>/g), [...words, ...HEADINGS]);
  assert.match(pages, /<ul dir="rtl"><li>/, 'its mark stands where the item begins');

  const word = buildDocumentXml(book, TEXTS, {});
  assert.deepEqual(marked(word, /<w:bidi\/>(?:(?!<\/w:p>).)*?<w:rtl\/>(.*?)<\/w:p>/g), [...words, ...HEADINGS]);

  const note = notesPartXml('footnote', [{ paras: [[{ text: words[0]! }]] }]);
  assert.deepEqual(marked(note, /<w:bidi\/>(.*?)<\/w:p>/g), [` ${words[0]}`]);

  const text = (await unzipped(await buildOdt(book, TEXTS, {}))).get('content.xml')!.toString();
  assert.deepEqual(marked(text, /<text:[ph] text:style-name="\w+_rl"[^>]*>(.*?)<\/text:[ph]>/g), [
    ...words.slice(0, 2),
    `• ${words[2]}`,
    ...HEADINGS,
  ]);
});

test('a Word document has the italics of Hebrew words, in Hebrew text and beside other words', () => {
  const word = buildDocumentXml(book, { a: 'הוא קרא *המלט* אתמול.\n\nHe said *שלום* and *left*.' }, {});
  assert.deepEqual(marked(word, /<w:iCs\/>(?:<w:rtl\/>)?<\/w:rPr>(.*?)<\/w:r>/g), ['המלט', 'שלום']);
});
