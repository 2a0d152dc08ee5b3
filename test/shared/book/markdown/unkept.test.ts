import assert from 'node:assert/strict';
import { test } from 'node:test';
import { hasFrontMatter } from '../../../../src/shared/book/markdown/frontMatter.ts';
import {
  convertSceneBreaks,
  countSceneBreaks,
  describeUnkept,
  dropsUnkept,
  unkeptMarkdown,
} from '../../../../src/shared/book/markdown/index.ts';

test('formatting that the editor cannot keep is found, with its line and words', () => {
  const cases: [md: string, ...found: string[]][] = [
    [
      'Plain *text*, [@key] and a note[^1].\n\n> quote\n\n- list\n\n![Map](a.png "wrap=left and more")\n\n```\n\n<b>x</b>\n\n[^1]: x',
    ],
    ['a\n\n[Harbour *charts*](b) <http://c.d>', 'link 1 @3 Harbour charts'],
    ['[](b) [x][ref]\n\n> - [Ref]: target', 'link 2 @1 b', 'linkDefinition 1 @3 > - [Ref]: target'],
    ['a[^1]\n\n[^2]: unused\n\n[^1]: one\n\n[^1]: two\n\n> [^3]: word', 'footnote 3 @9 > [^3]: word'],
    ['a\n\n| a | b |\n|---|:-:|\n| c | d |\n\na | b', 'table 1 @3 '],
    ['see ![a map](b.png)\n\n- ![](c.png)', 'image 2 @1 a map'],
    ['![x](a.png "A dog")', 'pictureTitle 1 @1 A dog'],
    ['![By [Ann](http://a.b)](c.png)\n\n![Lost words]()', 'link 1 @1 Ann', 'image 1 @3 Lost words'],
    ['![Map[^1]](a.png)\n\n[^1]: Drawn in 1690', 'footnote 1 @3 [^1]: Drawn in 1690'],
    ['```js\na\n```\n\n~~~\nb', 'codeBlock 2 @1 '],
    ['---\ntitle: x\ntags: y\n---\n\ntext', 'frontMatter 1 @1 title: x'],
    [
      '#### Small\n\n####\n\n- ## In\n\n  ##### Deep',
      'deepHeading 2 @1 Small',
      'headingInList 1 @5 In',
      'emptyHeading 1 @3 ####',
    ],
    [`[${'word '.repeat(9)}](b)`, `link 1 @1 ${'word '.repeat(7)}word…`],
  ];
  for (const [md, ...found] of cases)
    assert.deepEqual(
      unkeptMarkdown(md.replaceAll('\n', '\r\n')).map(
        ({ kind, count, line, sample }) => `${kind} ${count} @${line} ${sample}`,
      ),
      found,
      md,
    );
});

test('what would be lost is put into words', () => {
  const found = unkeptMarkdown('---\na: b\n---\n\n[Harbour charts](a) [b](c)\n\n##\n\n#### d');
  assert.deepEqual(describeUnkept(found), [
    '2 links: the words stay, but the web addresses are removed (such as “Harbour charts”)',
    'A settings block at the top (between --- lines): it becomes part of the chapter text',
    '1 small heading (#### or more): it becomes a normal paragraph (such as “d”)',
    '1 line with only # marks: removed',
  ]);
  assert.deepEqual(describeUnkept(found, { max: 1 }).slice(1), ['and more']);
});

test('a text that holds fewer cases of a kind drops some', () => {
  const link = '[a](b) ';
  assert.equal(dropsUnkept(link.repeat(2), link), true);
  assert.equal(dropsUnkept(link.repeat(2), link.repeat(3)), false);
  assert.equal(dropsUnkept('a', link), false);
  assert.equal(dropsUnkept(link, '| a |\n|---|\n'), true);
});

test('a settings block at the top is told from a scene break', () => {
  const cases: [text: string, isFrontMatter: boolean][] = [
    ['---\nSummary: A storm.\n---', true],
    ['---\nDay 3: We reached the coast.\n\n---', false],
    ['---\ntitle: We reached the coast.\n\n---', true],
    ['---\na: 1\nb:\n  - c\n# d\n...', true],
    ['---\n\na: 1\n---', false],
    ['---\na: 1\nprose\n---', false],
    ['---\na: 1', false],
    ['+++\na = 1\n[b]\n"c d" = [\n  2,\n]\n+++', true],
    ['***\na: 1\n***', false],
  ];
  for (const [text, isFrontMatter] of cases) assert.equal(hasFrontMatter(text.split('\n')), isFrontMatter, text);
});

test('scene breaks change between their two forms', () => {
  const md = '\\* \\* \\*\n\n***\r\n\r\n  - - -\n\n\\\\\\*\\\\\\*\\\\\\*\n\ntext\n***\n\n    * * *\n\n\\# \\# \\#';
  assert.deepEqual(countSceneBreaks(md), { escaped: 3, standard: 2 });
  const standard = '* * *\n\n***\n\n  - - -\n\n* * *\n\ntext\n***\n\n    * * *\n\n* * *';
  assert.deepEqual(convertSceneBreaks(md, 'toStandard'), { md: standard, count: 3 });
  const escaped = '\\* \\* \\*\n\n\\* \\* \\*\n\n\\* \\* \\*\n\n\\* \\* \\*\n\ntext\n***\n\n    * * *\n\n\\* \\* \\*';
  assert.deepEqual(convertSceneBreaks(standard, 'toEscaped'), { md: escaped, count: 5 });

  const inner =
    '---\ntitle: Tide\ntags: sea\n\n---\n\n- item\n\n  \\* \\* \\*\n\n  more\n\n  * * *\n\n[^1]: Note\n\n    \\* \\* \\*\n\n    more\n';
  for (const direction of ['toStandard', 'toEscaped'] as const)
    assert.deepEqual(
      convertSceneBreaks(inner, direction),
      { md: inner, count: 0 },
      'settings, lists and notes stay whole',
    );
});
