import assert from 'node:assert/strict';
import { createRequire } from 'node:module';
import { test } from 'node:test';
import { HtmlRenderer, Parser } from 'commonmark';
import { openSubject } from './page.ts';

declare const subject: typeof import('./subject.ts');

/** The examples that do not come back with the same HTML, and why not. */
const EXCEPTIONS = {
  'emphasis inside the same emphasis is one': [373, 389, 407, 408, 409, 417, 418, 425, 426, 427, 432, 461, 463],
  'and so with three and more': [464, 465, 466, 468],
  'marks are written in one order, and never around white space': [413],
  'marks end at a line break and begin anew after it': [638, 639],
  'white space at the start of a paragraph goes; the reference reader takes a no-break space for such': [25, 40],
  'a heading or quote without text says nothing': [79, 239, 240],
  'a heading moves out of its list, which the writer is told': [300],
};

const reader = new Parser();
const renderer = new HtmlRenderer();

const isInDialect = (markdown: string): boolean => {
  const walker = reader.parse(markdown).walker();
  for (let step = walker.next(); step; step = walker.next())
    if (/code|html|link|image/.test(step.node.type) || step.node.level > 3) return false;
  return true;
};

/** The published HTML, but for what no reader sees: line feeds in a paragraph, and how tightly list items stand. */
const html = (markdown: string): string =>
  renderer
    .render(reader.parse(markdown))
    .replace(/<\/?p>/g, '')
    .replace(/\s*(<\/?(?:[uo]l|li|blockquote|h\d|hr)\b[^>]*>)\s*/g, '$1')
    .replace(/[ \n]+/g, ' ');

test('CommonMark’s examples, as far as the editor knows their parts, come back out of it as they went in', async () => {
  const { tests } = createRequire(import.meta.url)('commonmark-spec') as {
    tests: { number: number; markdown: string }[];
  };
  const examples = tests
    .map(({ number, markdown }) => ({ number, markdown: markdown.replaceAll('→', '\t') }))
    .filter(({ markdown }) => isInDialect(markdown));
  assert.equal(examples.length, 339);

  await using page = await openSubject();
  const written = await page.evaluate(
    (texts) => texts.map((text) => subject.docToMarkdown(subject.markdownToDoc(text))),
    examples.map(({ markdown }) => markdown),
  );
  const changed = examples.filter(({ markdown }, at) => html(markdown) !== html(written[at]!));
  assert.deepEqual(
    changed.map(({ number }) => number),
    Object.values(EXCEPTIONS)
      .flat()
      .sort((a, b) => a - b),
  );
});
