import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readOdt } from '../../../src/main/import/readers/odt/index.ts';
import { runsToMd } from '../../../src/shared/book/markdown/index.ts';
import type { ImportParagraph } from '../../../src/shared/import/paragraphs.ts';
import { packed } from './packed.ts';

const style = (name: string, parent: string, family = 'paragraph', properties = '', more = '') =>
  `<style:style style:name="${name}" style:parent-style-name="${parent}" style:family="${family}" ${more}>${properties}</style:style>`;
const paragraph = (attributes: string) => `<style:paragraph-properties ${attributes}/>`;
const text = (attributes: string) => `<style:text-properties ${attributes}/>`;

const STYLES = `<office:document-styles><office:styles>
  ${style('Title', '', 'paragraph', '', 'style:display-name="Title"')}
  ${style('Heading_20_3', '', 'paragraph', '', 'style:display-name="Heading 3"')}
  ${style('Horizontal_20_Line', '', 'paragraph', '', 'style:display-name="Horizontal Line"')}
  ${style('Outlined', '', 'paragraph', '', 'style:default-outline-level="1"')}
  ${style('Opens', 'Opens', 'paragraph', paragraph('fo:break-before="page"'))}
</office:styles></office:document-styles>`;
const AUTOMATIC = [
  style('P1', 'Title'),
  style('P2', 'Outlined'),
  style('P3', 'Outlined', 'paragraph', '', 'style:default-outline-level=""'),
  style('P4', 'Opens', 'paragraph', paragraph('fo:text-align="center"')),
  style('P5', '', 'paragraph', paragraph('fo:break-after="page"')),
  style('P6', '', 'paragraph', paragraph('fo:break-before="column"') + text('fo:font-weight="700"')),
  style('T1', '', 'text', text('fo:font-weight="normal" fo:font-style="oblique"')),
  style('T2', '', 'text', text('style:text-line-through-style="solid"')),
  style('T3', '', 'text', text('fo:font-weight="500"')),
].join('');

const odt = (body: string, files: Record<string, string> = {}) =>
  packed({
    'content.xml': `<office:document-content><office:automatic-styles>${AUTOMATIC}</office:automatic-styles><office:body><office:text>${body}</office:text></office:body></office:document-content>`,
    'styles.xml': STYLES,
    ...files,
  });
const p = (content: string, name = '') => `<text:p text:style-name="${name}">${content}</text:p>`;
const span = (name: string, content: string) => `<text:span text:style-name="${name}">${content}</text:span>`;

test('an OpenDocument text keeps its text and looks, and loses notes, frames and what was deleted', async () => {
  const cases: [what: string, body: string, md: string][] = [
    ['looks', p(`a ${span('T1', 'b')} ${span('T2', 'c')}`), 'a *b* ~~c~~'],
    ['a bold paragraph', p(`a${span('T1', 'b')}${span('T2', 'c')}${span('T3', 'd')}`, 'P6'), '**a***b*~~**c**~~d'],
    [
      'spaces and signs',
      p('\n  a\n  b<text:s text:c="3"/>c<text:tab/>d<text:line-break/>e<text:line-break/>'),
      'a b   c d\\\ne',
    ],
    ['a size that nobody believes', p('a<text:s text:c="9e99"/>b<text:s text:c="x"/>'), `a${' '.repeat(1000)}b`],
    ['blanks that hold words together', p('«\u202fa\u00a0!'), '«\u202fa\u00a0!'],
    ['a drawn line', p('a') + p('', 'Horizontal_20_Line') + p('b'), 'a|***|b'],
    [
      'notes and frames',
      p(
        'a<text:note><text:note-body><text:p>n</text:p></text:note-body></text:note><draw:frame><text:p>f</text:p></draw:frame><text:a>b</text:a>',
      ),
      'ab',
    ],
    ['a name that is a field', p('<text:user-field-get>Ada</text:user-field-get> left.'), 'Ada left.'],
    ['a word in a form', p('On <loext:content-control>Monday</loext:content-control>.'), 'On Monday.'],
    [
      'the list of sources',
      `<text:bibliography><text:index-body>${p('Ada')}</text:index-body></text:bibliography>`,
      'Ada',
    ],
    ['changes', `<text:tracked-changes><text:p>old</text:p></text:tracked-changes>${p('new')}`, 'new'],
    [
      'a table of contents',
      `<text:table-of-content><text:index-body>${p('One 1')}</text:index-body></text:table-of-content>${p('a')}`,
      'a',
    ],
    [
      'tables and lists',
      `<table:table><table:table-row><table:table-cell>${p('a')}</table:table-cell><table:covered-table-cell>${p('x')}</table:covered-table-cell><table:table-cell>${p('b')}</table:table-cell></table:table-row></table:table><text:list><text:list-item>${p('c')}</text:list-item></text:list>`,
      'a|b|c',
    ],
  ];
  for (const [what, body, md] of cases) {
    const { paras } = await readOdt(await odt(body));
    assert.equal(paras.map(({ runs, scene }) => (scene ? '***' : runsToMd(runs))).join('|'), md, what);
  }
});

test('headings, centring and new pages come from the styles and what they inherit', async () => {
  const read = async (body: string) => (await readOdt(await odt(body))).paras;
  const levels = async (body: string) => (await read(body)).map(({ level }) => level);
  const heading = (more: string, name = '') => `<text:h text:style-name="${name}" ${more}>a</text:h>`;
  assert.deepEqual(
    await levels(heading('text:outline-level="2"', 'Outlined') + heading('') + heading('text:outline-level="0"', 'P1')),
    [2, 1, 1],
  );
  assert.deepEqual(
    await levels(['Title', 'P1', 'P2', 'P3', 'Heading_20_3', 'Unknown'].map((name) => p('a', name)).join('')),
    [0, null, 1, null, 3, null],
  );
  const pages = ({ text, center, pageBreakBefore }: ImportParagraph) =>
    `${text}${center ? ' centred' : ''}${pageBreakBefore ? ' on a new page' : ''}`;
  assert.deepEqual(
    (await read(p('a', 'P4') + p('b', 'P6') + p(' ', 'P5') + p('') + p('c', 'P5') + p('d') + p('e'))).map(pages),
    ['a centred on a new page', 'b', 'c on a new page', 'd on a new page', 'e'],
  );
});

test('its title and author come with it, and other OpenDocument files say what they are', async () => {
  const meta =
    '<office:meta><dc:title/><dc:title>Sea &#x26; Sand</dc:title><meta:initial-creator>Ann &amp; Ben</meta:initial-creator><dc:creator>Zoe</dc:creator></office:meta>';
  const { coreTitle, coreAuthor } = await readOdt(await odt(p('a'), { 'meta.xml': meta }));
  assert.deepEqual([coreTitle, coreAuthor], ['Sea & Sand', 'Ann & Ben']);
  const refusals: [files: Record<string, string>, message: RegExp][] = [
    [
      {
        'META-INF/manifest.xml':
          '<manifest:file-entry manifest:full-path="content.xml"><manifest:encryption-data></manifest:encryption-data></manifest:file-entry>',
        'content.xml': '\0',
      },
      /^This document is protected with a password\. Open it/,
    ],
    [{ 'a.xml': '' }, /^This is not an OpenDocument text file/],
    [{ 'content.xml': '<html/>' }, /^The OpenDocument file could not be read\.$/],
    [
      {
        'content.xml':
          '<office:document-content><office:body><office:spreadsheet/></office:body></office:document-content>',
      },
      /spreadsheet or presentation/,
    ],
  ];
  for (const [files, message] of refusals) await assert.rejects(readOdt(await packed(files)), { message });
});
