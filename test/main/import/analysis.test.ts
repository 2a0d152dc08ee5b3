import assert from 'node:assert/strict';
import { test } from 'node:test';
import sharp from 'sharp';
import { analyzeFile } from '../../../src/main/import/analysis/analyzeFile.ts';
import { prettifyFileName } from '../../../src/main/import/analysis/fileTitle.ts';
import { namedDetails } from '../../../src/main/import/analysis/namedDetails.ts';
import { prepareCover } from '../../../src/main/import/analysis/pictures.ts';
import { sectionsToStructure } from '../../../src/main/import/commit/sectionsToStructure.ts';
import { imageSize } from '../../../src/shared/book/images/index.ts';
import type { ReviewedSection, SectionKind } from '../../../src/shared/import/types.ts';
import { bookshelf } from '../library/shelf.ts';
import { docx, epub, packed } from './packed.ts';
import { compoundFile, wordStreams } from './wordDocument.ts';

test("a file's name gives a title", () => {
  const cases = [
    ['20240115_the-long-road', 'The Long Road'],
    ["the king's road", "The King's Road"],
    ['été--à_l’île', 'Été À L’île'],
    ['Viê\u0323t', 'Việt'],
    ['20240115', '20240115'],
    ['2nd draft', '2nd Draft'],
  ] as const;
  for (const [name, title] of cases) assert.equal(prettifyFileName(name), title);
});

test('the details of an e-book fill what its text does not say', () => {
  const languages = { 'fr-FR': 'fr', 'pt-br': 'pt-BR', pt: 'pt-BR', 'zh-TW': 'zh-Hant', 'en-GB': 'en-GB' };
  for (const [language, expected] of Object.entries(languages))
    assert.deepEqual(namedDetails({ language }, {}), { language: expected }, language);
  for (const language of ['en', 'en-US', 'en-SG', 'xx', ''])
    assert.deepEqual(namedDetails({ language }, {}), {}, language);
  assert.deepEqual(
    namedDetails({ publisher: 'Quay', isbn: '1', series: 'Sea', seriesNumber: '1.234' }, { publisher: 'Ebb' }),
    { isbn: '1', series: 'Sea' },
  );
});

test('a cover is taken from 200 pixels on, and stored no higher than 3600', async () => {
  const cover = (width: number, height: number) =>
    sharp({ create: { width, height, channels: 3, background: 'red' } })
      .png()
      .toBuffer();
  const tall = await prepareCover(await cover(1600, 5000));
  assert.deepEqual([tall?.view.width, tall?.view.height], [1600, 5000]);
  assert.equal(imageSize(tall!.jpeg).height, 3600);
  assert.equal(await prepareCover(await cover(150, 400)), null);
  assert.equal(await prepareCover(Buffer.from('no picture')), null);
});

test('the review says what was not taken over', async (t) => {
  const { at } = await bookshelf(t, {
    'a.MD': '# One\n\n![](gone.png)\n\n![](https://example.com/a.png)\n\nText [@ada].',
    'b.epub': await epub(
      { cover: '<img src="a.png"/>', one: `<h1>One</h1><p>${'word '.repeat(400)}</p>` },
      { guide: '<reference type="cover" href="text/cover.xhtml"/>' },
    ),
    'c.epub': await epub({ cover: '' }),
    'd.docx': await docx(`<w:p><w:r><w:t>${'word '.repeat(11_000_000)}</w:t></w:r></w:p>`),
  });
  const warnings = async (name: string) => (await analyzeFile(at(name))).warnings.join('\n');
  assert.match(
    await warnings('a.MD'),
    /\n1 picture named in the file wasn’t .* isn’t imported\.\n1 picture is on the web, .* To bring it in,.*\n1 passage in brackets looks like/,
  );
  assert.match(await warnings('b.epub'), /Left out: the e-book's cover \(/);
  await assert.rejects(analyzeFile(at('c.epub')), { message: /^This e-book has no text to import/ });
  await assert.rejects(analyzeFile(at('d.docx')), { code: 'TOO_LARGE' });
});

test('the review says how many notes are left out, whatever the format', async (t) => {
  const manuscripts = {
    'a.md': 'The sea.[^1] The sand.[^b]\n\n[^1]: Salt.\n\n[^b]: Dry.',
    'b.docx': await docx(
      '<w:p><w:r><w:t>The sea.</w:t><w:footnoteReference w:id="2"/></w:r><w:r><w:endnoteReference w:id="2"/></w:r><w:del><w:r><w:footnoteReference w:id="3"/></w:r></w:del></w:p>',
    ),
    'c.odt': await packed({
      'content.xml':
        '<office:document-content><office:body><office:text><text:p>The sea.<text:note/><text:span><text:note/></text:span></text:p></office:text></office:body></office:document-content>',
    }),
    'd.doc': compoundFile(wordStreams([{ text: 'The sea.\x02 The sand.\x02\r' }])),
  };
  const { at } = await bookshelf(t, manuscripts);
  for (const name of Object.keys(manuscripts))
    assert.match(
      (await analyzeFile(at(name))).warnings.join('\n'),
      /^2 footnotes and endnotes aren’t imported\./m,
      name,
    );
});

test('the review says how many pictures and text boxes are left out of a document without pictures', async (t) => {
  const frames =
    '<text:p>The sea.<draw:frame><draw:image/></draw:frame><draw:a><draw:frame><draw:text-box/></draw:frame></draw:a></text:p>';
  const manuscripts = {
    'a.odt': await packed({
      'content.xml': `<office:document-content><office:body><office:text><draw:frame/>${frames}</office:text></office:body></office:document-content>`,
    }),
    'b.doc': compoundFile(wordStreams([{ text: 'The \x01sea.\x08 The\x08 sand.\r' }])),
  };
  const { at } = await bookshelf(t, manuscripts);
  for (const name of Object.keys(manuscripts))
    assert.match(
      (await analyzeFile(at(name))).warnings.join('\n'),
      /^3 pictures and text boxes of the document aren’t imported\./m,
      name,
    );
});

test('the reviewed sections become the tree of a book, merged text where it was read', () => {
  const section = (line: string): ReviewedSection => {
    const [kind = '', title = '', md = ''] = line.split('|');
    return { kind: kind as SectionKind, title, md, headingMd: kind === 'merge' ? title : '' };
  };
  const cases: [what: string, sections: string[], tree: object][] = [
    ['merged into the chapter above', ['chapter|A|a', 'skip|B|b', 'merge|C|c'], { body: ['A: a/C/c'] }],
    ['merged first', ['merge|A|a', 'chapter|B|b'], { body: ['A: A/a', 'B: b'] }],
    [
      'merged below a part',
      ['chapter|A|a', 'part|P|', 'merge|B|b', 'merge|C|c', 'chapter|D|d'],
      { body: ['A: a', { P: ['P (opening): B/b/C/c', 'D: d'] }] },
    ],
    [
      'text of a part',
      ['part||p', 'merge|B|b', 'back|N|n', 'chapter||c'],
      { body: [{ '': ['Part opening: p/B/b', ': c'] }], back: ['N: n'] },
    ],
    ['front matter', ['front||f'], { front: ['Untitled: f'] }],
  ];
  const show = (entry: object): object | string => {
    const { title, md, chapters } = entry as { title: string; md: string; chapters?: object[] };
    return chapters ? { [title]: chapters.map(show) } : `${title}: ${md.replaceAll('\n\n', '/')}`;
  };
  for (const [what, sections, tree] of cases) {
    const { front, body, back } = sectionsToStructure(sections.map(section));
    assert.deepEqual(
      { front: front.map(show), body: body.map(show), back: back.map(show) },
      { front: [], body: [], back: [], ...tree },
      what,
    );
  }
});
