import assert from 'node:assert/strict';
import { test } from 'node:test';
import { detectChapters } from '../../../src/main/import/detection/index.ts';
import { readDoc } from '../../../src/main/import/readers/doc/index.ts';
import { readDocx } from '../../../src/main/import/readers/docx/index.ts';
import { readEpub } from '../../../src/main/import/readers/epub/index.ts';
import { markdownToParas } from '../../../src/main/import/readers/markdownReader.ts';
import { readOdt } from '../../../src/main/import/readers/odt/index.ts';
import { textToParas } from '../../../src/main/import/readers/textReader.ts';
import { type ImportParagraph, paragraphOf, pictureParagraph } from '../../../src/shared/import/paragraphs.ts';
import { docx, epub, packed } from './packed.ts';
import { compoundFile, wordStreams } from './wordDocument.ts';

const odt = (body: string) =>
  packed({
    'content.xml': `<office:document-content><office:body><office:text>${body}</office:text></office:body></office:document-content>`,
  });

/** Word paragraphs: a text, nothing, or XML. */
const word = (...contents: string[]) =>
  contents
    .map((content) => (/^<|^$/.test(content) ? content : `<w:r><w:t>${content}</w:t></w:r>`))
    .map((content) => `<w:p>${content}</w:p>`)
    .join('');

const prose = 'It rained on the harbour, on the boats and on the long road behind them. '.repeat(3).trim();

test('each reader counts the empty paragraphs before a text, and nothing else that has no words', async () => {
  const paragraphs: Record<string, readonly ImportParagraph[]> = {
    docx: (await readDocx(await docx(word('One', '', 'Two', '', '', 'Three')))).paras,
    'docx with other paragraphs that hold no words': (
      await readDocx(
        await docx(
          word('One', '<w:r><w:br w:type="page"/></w:r>', '<w:pPr><w:rPr><w:del/></w:rPr></w:pPr>', '', 'Two') +
            `<w:tbl><w:tr><w:tc>${word('')}</w:tc></w:tr></w:tbl>${word('', '', 'Three')}`,
        ),
      )
    ).paras,
    doc: readDoc(
      compoundFile(
        wordStreams([
          { text: 'One\r\f\r' },
          { text: 'gone\r', look: '000881' },
          { text: '\x01\r\x07\rTwo\r\r\rThree\r' },
        ]),
      ),
    ).paras,
    odt: (
      await readOdt(
        await odt(
          '<text:p>One</text:p><text:p><draw:frame/></text:p><text:p/><text:p>Two</text:p><text:p/><text:p> </text:p><text:p>Three</text:p>',
        ),
      )
    ).paras,
    epub: (
      await readEpub(
        await epub({
          page: '<p>One</p><p></p><div><p>&nbsp;</p></div><p>Two</p><p><br/></p><p class="x">&#160;</p><p>Three</p>',
        }),
      )
    ).paras,
    'text in blocks': textToParas('One\n\n\nTwo\n\n \n\nThree'),
    'text in lines': textToParas(`One\n\nTwo\n\n\nThree\n${`${prose}\n`.repeat(12)}`).slice(0, 3),
    'text in lines with many empty ones': textToParas(`One\n\nTwo\n\n\nThree\n${prose}\n${prose}\n${prose}`).slice(
      0,
      3,
    ),
    Markdown: (await markdownToParas('One\n\n\n&nbsp;\n\nTwo\n\n&nbsp;\n\n&nbsp;\n\nThree', '/')).paras,
  };
  for (const [format, paras] of Object.entries(paragraphs))
    assert.deepEqual(
      paras.map(({ text, emptyBefore = 0 }) => [text, emptyBefore]),
      [
        ['One', 0],
        ['Two', 1],
        ['Three', 2],
      ],
      format,
    );
});

test('empty paragraphs beyond the spacing of a manuscript become blank lines between its texts', () => {
  const text = (line: string): ImportParagraph => {
    const [, spaces = '', style = '', words = ''] = /^(_*)(#* ?)(.*)$/.exec(line)!;
    const fields = { ...(spaces && { emptyBefore: spaces.length }), ...(style && { level: style.length - 1 }) };
    if (words === 'picture') return pictureParagraph({ imageId: 'a', caption: '' }, fields);
    const [first = '', ...more] = words.split(' / ');
    return paragraphOf([{ text: first }, ...more.flatMap((verse) => [{ br: true } as const, { text: verse }])], fields);
  };
  const cases: [what: string, lines: string[], md: string][] = [
    ['a parting', ['One.', 'Two.', '_Three.', 'Four.'], 'One. Two. _ Three. Four.'],
    ['each one for itself', ['One.', 'Two.', '__Three.'], 'One. Two. _ _ Three.'],
    [
      'one between any two',
      ['One.', '_Two.', '__Three.', '_Four.', ...Array(7).fill('_Five.')],
      `One. Two. _ Three. Four.${' Five.'.repeat(7)}`,
    ],
    ['stanzas', ['One / two,', ...Array(9).fill('_nine / ten.')], `One\\\ntwo,${' _ nine\\\nten.'.repeat(9)}`],
    ['none between many', ['One.', 'Two.', '_Three.', '_Four.'], 'One. Two. _ Three. _ Four.'],
    ['the beginning of a section', ['_One.', 'Two.', 'Three.'], 'One. Two. Three.'],
    ['a heading inside', ['One.', '_## Night', '_Two.', 'Three.', 'Four.'], 'One. ## Night Two. Three. Four.'],
    ['a scene break', ['One.', '_* * *', '_Two.', 'Three.', 'Four.'], 'One. * * * Two. Three. Four.'],
    ['a picture', ['One.', '_picture', '_Two.', 'Three.', 'Four.'], 'One. ! Two. Three. Four.'],
  ];
  for (const [what, lines, expected] of cases) {
    const { sections } = detectChapters(['# Ebb', ...lines, '# Flood', 'Five.', 'Six.', 'Seven.'].map(text));
    const md = sections[0]!.md.replaceAll('&nbsp;', '_').replace(/!\[.*\)/, '!');
    assert.equal(md.replaceAll('\n\n', ' '), expected, what);
  }
});
