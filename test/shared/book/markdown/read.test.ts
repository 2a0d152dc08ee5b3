import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  countChars,
  countWords,
  mdToBlocks,
  mdToHtml,
  mdToPlainText,
  mdWordCount,
} from '../../../../src/shared/book/markdown/index.ts';
import type { Block, Run } from '../../../../src/shared/book/types.ts';

function showRun({ text, br, note, cite, b, i, s }: Run): string {
  const content = br ? '⏎' : note ? `note(${note.text})` : cite ? `cite(${cite.items.map(({ key }) => key)})` : text;
  const marks = `${b ? 'b' : ''}${i ? 'i' : ''}${s ? 's' : ''}`;
  return marks ? `${marks}:${content}` : `${content}`;
}

/** A block as one line: its type, whether it is quoted, its list place (+ for more of an item), its runs between bars. */
function show(block: Block): string {
  const { type, quote, list, runs } = block;
  const place = list
    ? ` ${list.ordered ? `${list.index}.` : `-${list.index}`}/${list.depth}${list.continued ? '+' : ''}`
    : '';
  const content = type === 'figure' ? JSON.stringify(block.figure) : runs.map(showRun).join('|');
  return `${type}${type === 'h' ? block.level : ''}${quote ? '>' : ''}${place} ${content}`.replace(/ $/, '');
}

test('a chapter reads as its blocks', () => {
  const cases: [md: string, ...blocks: string[]][] = [
    [''],
    [
      '## Landfall\n\nThey *saw* the coast.[^a]\n\n* * *\n\n&nbsp;\n\n> A **quoted** line\n\n3. third\n4. fourth\n\n\\newpage\n\n[^a]: Seen at dawn.',
      ...['h2 Landfall', 'p They |i:saw| the coast.|note(Seen at dawn.)', 'hr', 'blank', 'p> A |b:quoted| line'],
      ...['p 3./1 third', 'p 4./1 fourth', 'pagebreak'],
    ],
    // Emphasis beside punctuation, and what is none.
    ["*'Hi'*there **「はい」**と a * b * c snake_case_name", "p i:'Hi'|there |b:「はい」|と a * b * c snake_case_name"],
    ['~one~ ~~two~~ ***all***', 'p ~one~ |s:two| |bi:all'],
    // White space and breaks.
    ['one\ntwo\\\nthree  \nfour', 'p one| |two|⏎|three|⏎|four'],
    ['    indented\n\n`code`\n\n```\n\n    # text', 'p indented', 'p `code`', 'p ```', 'p # text'],
    ['Title\n---\n\n---\n\n#', 'h2 Title', 'hr', 'h1'],
    ['<b>x</b> &amp; \\*', 'p <b>x</b> & *'],
    // Blank lines and page breaks stand alone at the top level, as typed.
    ['&NBSP;\n\n&#160;\n\n\u00a0\u00a0\n\n\u3000', 'blank', 'blank', 'blank', 'blank'],
    ['&nbsp;&nbsp;\n\n&#xa0;\n\n\\&nbsp;\n\n> &nbsp;', 'p \u00a0\u00a0', 'p \u00a0', 'p &nbsp;', 'p> \u00a0'],
    ['\\newpage here\n\n\\\\newpage\n\n- \\newpage', 'p \\newpage here', 'p \\newpage', 'p -1/1 \\newpage'],
    // Lists.
    ['0. a\n1. b\n\n   more\n\n- c\n  - d', 'p 0./1 a', 'p 1./1 b', 'p 1./1+ more', 'p -1/1 c', 'p -1/2 d'],
    ['- a\n\n  * * *\n\n  ## b', 'p -1/1 a', 'hr', 'h2 -1/1+ b'],
    ['- ## a\n\n  b\n  - c\n\n  d\n- e', 'h2 -1/1 a', 'p -1/1 b', 'p -1/2 c', 'p -1/1+ d', 'p -2/1 e'],
    // Links leave their words, pictures inside text their description.
    ['a [*b* c](d) <http://e.f> ![g *h*](i)', 'p a |i:b| c| |http://e.f| |g *h*'],
    ['> ![Map](map.png)', 'p> Map'],
    ['![One](a.png) ![Two](b.png)', 'p One| |Two'],
  ];
  for (const [md, ...blocks] of cases) assert.deepEqual(mdToBlocks(md, { refs: true }).map(show), blocks, md);
  assert.deepEqual(mdToBlocks(undefined), []);
});

test('a picture in a paragraph of its own is a figure', () => {
  const figure = (md: string) => {
    const [block] = mdToBlocks(md);
    return block?.type === 'figure' ? block.figure : undefined;
  };
  const map = figure(' ![A *bold*\nmap](images/a%20b%2Fc.png "wrap=left width=40 by me")');
  assert.partialDeepStrictEqual(map, { src: 'images/a b%2Fc.png', caption: 'A bold map', wrap: 'left', width: 40 });
  assert.equal(figure('![\\[x\\] &amp; [^1]](a.png)\n\n[^1]: Note')?.caption, '[x] & [^1]');
  assert.equal(figure('![x](images/%E9.png)')?.src, 'images/%E9.png');
  assert.equal(figure('![x](a.png) here'), undefined);
});

test('notes are defined at the top level and stand where their markers are', () => {
  const cases: [md: string, ...blocks: string[]][] = [
    ['[^1]: The note.\n\nText.[^1] More[^1]', 'p Text.|note(The note.)| More|note(The note.)'],
    ['Text[^2] [^A]\n\n[^a]: x', 'p Text[^2] [^A]'],
    ['a[^1]\n\n[^1]: First\n\n    Second\n\tthird\n\nafter', 'p a|note(First\n\nSecond\nthird)', 'p after'],
    ['a[^1]\n\n[^1]: First\nlazy\n## H', 'p a|note(First\nlazy)', 'h2 H'],
    ['a[^1] b[^2]\n[^1]: One\n[^2]: Two\n[^1]: Three', 'p a|note(One)| b|note(Two)'],
    ['a[^1]\n\n> [^1]: one two\n\n- b\n[^1]: c d', 'p a[^1]', 'p> [^1]: one two', 'p -1/1 b| |[^1]: c d'],
    ['a[^1]\n\n[^1]:', 'p a|note()'],
    ['**a[^1]** [b[^1]](c)\n\n[^1]: x', 'p b:a|b:note(x)| |b|note(x)'],
  ];
  for (const [md, ...blocks] of cases) assert.deepEqual(mdToBlocks(md, { refs: true }).map(show), blocks, md);
});

test('a bracket that names a source is a citation, unless it is a link', () => {
  const cases: [md: string, runs: string][] = [
    ['a [see @key, p. 4; -@b] c', 'a |cite(key,b)| c'],
    ['[@key](target) [@key][x]', '@key| [@key][x]'],
    ['[a [@key]] [b [@c]](d)', '[a |cite(key)|] |b |cite(c)'],
    // Markers and citations may follow one another directly.
    ['[@a][^1] [@a][@b][@c]. [@a][@b](c)', 'cite(a)|note(x)| |cite(a)|cite(b)|cite(c)|. [@a]|@b'],
    ['\\[@a] [@a\\] [@b;] a@b.c [x@y]', '[@a] [@a] [@b;] a@b.c [x@y]'],
  ];
  for (const [md, runs] of cases)
    assert.equal(mdToBlocks(`${md}\n\n[^1]: x`, { refs: true })[0]?.runs.map(showRun).join('|'), runs, md);
});

test('without references their markers leave no gap', () => {
  const cases = [
    ['the proof [@key, p. 4], as', 'the proof, as'],
    ['the proof [@key].', 'the proof.'],
    ['the proof [@key] shows', 'the proof shows'],
    ['the proof [@key]', 'the proof'],
    ['the proof [@key]*!*', 'the proof!'],
    ['Text.[^1] More\n\n[^1]: Note', 'Text. More'],
  ];
  for (const [md, text] of cases) assert.equal(mdToPlainText(md), text, md);
});

test('the plain text of a chapter and its counts', () => {
  const md = '# One\n\nTwo *three*\\\nfour\n\n* * *\n\n&nbsp;\n\n![x](y.png)\n\n\\newpage\n\nFive';
  assert.equal(mdToPlainText(md), 'One\n\nTwo three\nfour\n\n* * *\n\nFive');
  assert.equal(mdWordCount(md), 5);
  assert.equal(countWords("don't well-known 3.14 e.g. stop--now ’tis"), 7);
  assert.equal(countWords("'a' b-'c 𝒜𝒷’s 😀 日本 \ud800"), 5);
  assert.equal(countWords(''), 0);
  assert.equal(countChars('a\nb😀'), 4);
});

test('text nested deeper than any writer would is still there', () => {
  const text = mdToPlainText(`${'> '.repeat(200)}deep\n\n${'- '.repeat(200)}deeper`);
  assert.match(text, /deep\n[\s\S]*deeper$/);
});

test('the editor gets its own elements, with everything escaped', () => {
  const html = mdToHtml(
    '![a "b" <c> & d](x"y.png "wrap=right flip=vh turncaption=page")\n\n\\newpage\n\n&nbsp;\n\n*x*[^"1] [@k, "p" <b>]\\\ny\n\n<script>\n\n[^"1]: "q" & <r>',
  );
  assert.equal(
    html,
    [
      '<figure data-type="figure" data-src="x&quot;y.png" data-wrap="right" data-width="60" data-rotate="0" data-flip="hv" data-turncaption="page"><figcaption>a &quot;b&quot; &lt;c> &amp; d</figcaption></figure>',
      '<div data-type="page-break"></div>',
      '<p></p>',
      '<p><em>x</em><sup data-type="note" data-note-text="&quot;q&quot; &amp; &lt;r>">&quot;1</sup> <span data-type="cite" data-cite="[{&quot;key&quot;:&quot;k&quot;,&quot;prefix&quot;:&quot;&quot;,&quot;suffix&quot;:&quot;, \\&quot;p\\&quot; &lt;b>&quot;,&quot;suppressAuthor&quot;:false}]">[@k, &quot;p&quot; &lt;b&gt;]</span><br />',
      'y</p>',
      '<p>&lt;script&gt;</p>',
      '',
    ].join('\n'),
  );
  assert.equal(mdToHtml(null), '');
});
