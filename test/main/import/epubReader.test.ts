import assert from 'node:assert/strict';
import { test } from 'node:test';
import { detectChapters } from '../../../src/main/import/detection/index.ts';
import { parasToMd } from '../../../src/main/import/detection/sections.ts';

import { readEpub } from '../../../src/main/import/readers/epub/index.ts';
import { epub, packed } from './packed.ts';

const LONG = `<p>${'word '.repeat(400)}</p>`;

/** The chapter text of one page. */
async function textOf(page: string, css = ''): Promise<string> {
  const { paras } = await readEpub(await epub({ page }, { files: { 'OPS/look.css': css, 'OPS/a.png': 'a' } }));
  return parasToMd(paras).replace(' "wrap=none width=60"', '');
}

test('the pages of an e-book keep headings, emphasis, quotations, lists, breaks and pictures', async () => {
  const cases: [what: string, page: string, md: string][] = [
    ['white space', '<p>\n  a\n <b> b </b>\n c&nbsp;d </p>\n<div>e</div>f', 'a **b** c\u00a0d\n\ne\n\nf'],
    [
      'emphasis by style sheet',
      '<p class="q i">a <span style="font-style: normal">b</span></p><p class="x">c</p>',
      '*a* b\n\n**c**',
    ],
    ['lines', '<p>a<br/>b<br/></p><pre>c\n  d</pre>', 'a\\\nb\n\nc\\\nd'],
    ['quotations', '<blockquote><p>a</p><p>b</p></blockquote><p>c</p>', '> a\n\n> b\n\nc'],
    [
      'lists',
      '<ol start="3"><li><p>a</p><p>b</p></li><li>c</li></ol><ul><li>d</li></ul>',
      '3. a\n\n   b\n\n4. c\n\n- d',
    ],
    ['scene breaks', '<hr/><h1>One</h1><hr/><p>a</p><hr/><p>b</p><hr/>', 'One\n\na\n\n* * *\n\nb'],
    [
      'ornaments and space between scenes',
      '<p>a</p><p class="scene">❦</p><p>b</p><p class="scene">&nbsp;</p><p class="scene">c</p>',
      'a\n\n* * *\n\nb\n\n* * *\n\nc',
    ],
    ['a table', '<table><tr><td>a</td><td>b</td></tr></table>', 'a\n\nb'],
    [
      'note markers',
      '<p>a<sup><a href="#n1">1</a></sup> b<a epub:type="noteref" href="n.xhtml">[2]</a> 2<sup>nd</sup></p>',
      'a[1] b[2] 2nd',
    ],
    [
      'numbers in the margin',
      '<p><span epub:type="pagebreak">7</span>a<span hidden="">b</span><span class="off">c</span></p>',
      'a',
    ],
    ['signs with their reading', '<p><ruby>漢<rp>(</rp><rt>kan</rt></ruby></p>', '漢'],
    [
      'a picture with its caption',
      '<figure><img src="../a.png" alt="x"/><figcaption>The\n <i>sea</i></figcaption></figure>',
      '![The sea](import-image:img1)',
    ],
    ['an initial as a picture', '<p><img src="../a.png" alt="T"/>he sea</p>', 'The sea'],
    ['badly closed elements', '<p>a<p><i>b</p><p>c', 'a\n\n*b*\n\nc'],
    ['elements that nest without end', `<p>a</p>${'<span>'.repeat(1000)}b<p>c</p>`, 'a\n\nb\n\nc'],
  ];
  const css =
    '@import "x"; @media old { .i { font-style: italic } p { display: none } } /* .i {} */ p.x2 { font-style: italic } p.x { font-weight: 700 } .off { display: none }';
  for (const [what, page, md] of cases) assert.equal(await textOf(page, css), md, what);
});

test('a picture above the heading of a chapter stays in the chapter, and one on a page of its own before it', async () => {
  const picture = '<img src="../a.png"/>';
  const { paras } = await readEpub(
    await epub(
      {
        one: `${picture}<h1>One</h1>${LONG}`,
        plate: picture,
        two: `${picture}<h1>Two</h1>${LONG}`,
      },
      { files: { 'OPS/a.png': 'a' } },
    ),
  );
  const { sections } = detectChapters(paras, { isWithoutTitlePage: true });
  assert.deepEqual(
    sections.map(({ headingText, md }) => [
      headingText,
      md.replace(/!\[\]\S* "[^"]*"\)/g, 'picture').replace(/(?:word ?)+/, 'text'),
    ]),
    [
      ['One', 'picture\n\ntext\n\npicture'],
      ['Two', 'picture\n\ntext'],
    ],
  );
});

test('cover, title page, copyright page and contents are left out, whether they say what they are or not', async () => {
  const contents = ['one', 'two', 'three'].map((name) => `<p><a href="${name}.xhtml">${name}</a></p>`).join('');
  const typed = await readEpub(
    await epub(
      {
        cover: '<img src="../a.png"/>',
        title: '<h1>Any</h1>',
        one: LONG,
        toc: contents,
        rights: '<p>ISBN 9781234567897</p>',
      },
      {
        guide:
          '<reference type="cover" href="text/cover.xhtml"/><reference type="title-page" href="text/title.xhtml#a"/><reference type="copyright-page" href="text/rights.xhtml"/>',
      },
    ),
  );
  assert.deepEqual(typed.leftOut, ['cover', 'title page', 'contents', 'copyright page']);
  assert.deepEqual([typed.paras.length, typed.metaText], [1, ['ISBN 9781234567897']]);

  const untyped = await readEpub(
    await epub(
      {
        a: '<svg><image xlink:href="../a.png"/></svg>',
        b: '<h1>TIDE</h1><p>Ada</p>',
        c: '<p>© 2024 Ada</p><p>The tide waits for nobody, and nobody for the tide.</p>',
        d: `<p>The harbour was left as it stood in 1912.</p>${contents.repeat(9)}`,
        e: '<h1>Tide</h1><p>For my mother, who never saw the sea.</p>',
        one: LONG,
        two: '<h1>Tide</h1><p>© was the sign.</p>',
        three: LONG,
      },
      {
        metadata: '<dc:title>Tide</dc:title><meta name="cover" content="pic"/>',
        manifest: '<item id="pic" href="a.png"/>',
        files: { 'OPS/a.png': 'cover' },
      },
    ),
  );
  assert.deepEqual(untyped.leftOut, ['cover', 'title page', 'copyright page', 'contents']);
  assert.equal(untyped.paras.length, 8);
  assert.deepEqual(
    untyped.paras.slice(0, 2).map(({ text }) => text.slice(0, 11)),
    ['The tide wa', 'The harbour'],
  );
  assert.equal(String(untyped.cover?.data), 'cover');
});

test('an e-book names its title, authors, language and series in either version', async () => {
  const read = async (metadata: string) => {
    const { coreTitle, coreSubtitle, coreAuthor, details } = await readEpub(await epub({ one: LONG }, { metadata }));
    return [coreTitle, coreSubtitle, coreAuthor, details];
  };
  assert.deepEqual(
    await read(`<dc:title id="s">or, Ebb</dc:title><meta refines="#s" property="title-type">subtitle</meta>
      <dc:title id="t">Tide</dc:title><dc:creator id="a">Ada</dc:creator><dc:creator id="b">Bo</dc:creator>
      <meta refines="#b" property="role">ill</meta><dc:language>fr-FR</dc:language>
      <meta id="c" property="belongs-to-collection">Sea</meta><meta refines="#c" property="group-position">2</meta>`),
    ['Tide', 'or, Ebb', 'Ada', { language: 'fr-FR', series: 'Sea', seriesNumber: '2' }],
  );
  assert.deepEqual(
    await read(`<dc:title>Tide &amp; Ebb</dc:title><dc:creator opf:role="aut">Ada</dc:creator><dc:creator opf:role="aut">Bo</dc:creator>
      <dc:publisher>Quay</dc:publisher><dc:identifier opf:scheme="ISBN">0-306-40615-2</dc:identifier>
      <meta name="calibre:series" content="Sea"/><meta name="calibre:series_index" content="1.0"/>`),
    ['Tide & Ebb', '', 'Ada, Bo', { publisher: 'Quay', isbn: '0-306-40615-2', series: 'Sea', seriesNumber: '1.0' }],
  );
});

test('a protected e-book says so, and scrambled fonts are no protection', async () => {
  const withMethod = (algorithm: string) =>
    epub(
      { one: LONG },
      {
        files: {
          'META-INF/encryption.xml': `<encryption><enc:EncryptedData><enc:EncryptionMethod Algorithm="${algorithm}"/></enc:EncryptedData></encryption>`,
        },
      },
    );
  assert.equal((await readEpub(await withMethod('http://www.idpf.org/2008/embedding'))).paras.length, 1);
  const aes = await withMethod('http://www.w3.org/2001/04/xmlenc#aes256-cbc');
  await assert.rejects(readEpub(aes), { message: /protected against copying/ });
  await assert.rejects(readEpub(await packed({ a: 'a' })), { message: /does not look like an e-book/ });
});
