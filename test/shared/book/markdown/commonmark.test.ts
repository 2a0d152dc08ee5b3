import assert from 'node:assert/strict';
import { createRequire } from 'node:module';
import { test } from 'node:test';
import { Parser } from 'commonmark';
import { chapterToMd } from '../../../../src/shared/book/markdown/index.ts';
import { md } from '../../../../src/shared/book/markdown/parser.ts';

/** Those that CommonMark itself leaves as text, because of the punctuation beside their asterisks. */
const WIDER_EMPHASIS = [352, 354, 368, 369, 380, 392];

const reference = new Parser();

function nodesOf(markdown: string): { type: string; literal: string | null }[] {
  const nodes: { type: string; literal: string | null }[] = [];
  const walker = reference.parse(markdown).walker();
  for (let step = walker.next(); step; step = walker.next()) if (step.entering) nodes.push(step.node);
  return nodes;
}

test('the published examples of CommonMark come out as published, but for code, HTML and the wider emphasis', () => {
  const { tests } = createRequire(import.meta.url)('commonmark-spec') as {
    tests: { number: number; markdown: string; html: string }[];
  };
  md.disable('book_blocks');
  const others: number[] = [];
  let count = 0;
  for (const { number, markdown, html } of tests) {
    const text = markdown.replaceAll('→', '\t');
    if (nodesOf(text).some(({ type }) => /code|html/.test(type))) continue;
    count++;
    const rendered = md.render(text, {}).replaceAll('<blockquote></blockquote>', '<blockquote>\n</blockquote>');
    if (rendered !== html.replaceAll('→', '\t')) others.push(number);
  }
  md.enable('book_blocks');
  assert.equal(count, 470);
  assert.deepEqual(others, WIDER_EMPHASIS);
});

test('what a writer types stays text to every other reader of Markdown', () => {
  const typed = [
    ...['1. Not a list', '# Title', '* * *', '&nbsp;', '[x](y)', '--', '> quote', '[^1]', '\\newpage', '<b>x</b>'],
    ...[
      '- dash',
      '+ plus',
      '==',
      '***',
      '`code`',
      '```',
      '~~~',
      '_so_',
      '![x](y)',
      '[x]: y',
      '<http://a.b>',
      'a\\',
      '12) x',
    ],
    ...['[see @key, p. 4]', '&#42;', '#', '-', 'AT&T &c.', 'http://a.b/?c&d=e'],
  ];
  for (const text of typed) {
    const nodes = nodesOf(chapterToMd([{ type: 'p', runs: [{ text }] }]));
    assert.deepEqual([...new Set(nodes.map(({ type }) => type))], ['document', 'paragraph', 'text'], text);
    assert.equal(nodes.map(({ literal }) => literal ?? '').join(''), text);
  }
});
