import { escapeXml } from '../../xml.ts';
import type { EpubPage } from './buildEpub.ts';

/** The files by which a reader finds its way through the book. */

export interface ContentsEntry {
  text: string;
  href: string;
  entries: ContentsEntry[];
}

interface About {
  identifier: string;
  title: string;
  author: string;
  publisher: string;
  series: string;
  seriesNumber: string;
  lang: string;
}

const XML = '<?xml version="1.0" encoding="UTF-8"?>';

export const page = (title: string, body: string, lang: string, type?: string): string =>
  `${XML}<!DOCTYPE html><html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" ` +
  `xml:lang="${escapeXml(lang)}" lang="${escapeXml(lang)}"><head><title>${escapeXml(title)}</title>` +
  `<link rel="stylesheet" type="text/css" href="style.css"/></head>` +
  `<body${type ? ` epub:type="${type}"` : ''}>${body}</body></html>`;

const list = (entries: readonly ContentsEntry[]): string =>
  `<ol>${entries
    .map(({ text, href, entries }) => {
      const inner = entries.length ? list(entries) : '';
      return `<li><a href="${href}">${escapeXml(text)}</a>${inner}</li>`;
    })
    .join('')}</ol>`;

const LANDMARKS: Record<string, string> = { cover: 'Cover', toc: 'Contents', bodymatter: 'Start of the book' };

/** The contents: the reader's own table, and a page of the book where it has one. */
export function navPage(contents: readonly ContentsEntry[], landmarks: readonly EpubPage[], lang: string): string {
  const seen = new Set<string>();
  const places = landmarks.filter(({ type }) => !seen.has(type!) && seen.add(type!));
  const marks = places.map(
    ({ name, type }) => `<li><a epub:type="${type}" href="${name}">${LANDMARKS[type!]}</a></li>`,
  );
  const others = marks.length
    ? `<nav epub:type="landmarks" hidden="hidden" aria-label="Landmarks"><ol>${marks.join('')}</ol></nav>`
    : '';
  return page(
    'Contents',
    `<nav epub:type="toc" role="doc-toc" id="toc" aria-labelledby="contents"><h1 id="contents">Contents</h1>${list(contents)}</nav>${others}`,
    lang,
  );
}

/** The same contents for older readers. */
export function ncx(contents: readonly ContentsEntry[], { identifier, title, lang }: About): string {
  let order = 0;
  const point = ({ text, href, entries }: ContentsEntry): string => {
    order++;
    return (
      `<navPoint id="p${order}" playOrder="${order}"><navLabel><text>${escapeXml(text)}</text></navLabel>` +
      `<content src="${href}"/>${entries.map(point).join('')}</navPoint>`
    );
  };
  const depth = contents.some(({ entries }) => entries.length) ? 2 : 1;
  return (
    `${XML}<ncx xmlns="http://www.daisy.org/z3986/2005/ncx/" version="2005-1" xml:lang="${escapeXml(lang)}"><head>` +
    `<meta name="dtb:uid" content="${identifier}"/><meta name="dtb:depth" content="${depth}"/>` +
    '<meta name="dtb:totalPageCount" content="0"/><meta name="dtb:maxPageNumber" content="0"/></head>' +
    `<docTitle><text>${escapeXml(title)}</text></docTitle><navMap>${contents.map(point).join('')}</navMap></ncx>`
  );
}

const TYPES: Record<string, string> = {
  xhtml: 'application/xhtml+xml',
  css: 'text/css',
  ncx: 'application/x-dtbncx+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
};

export function packageDocument(about: About, pages: readonly EpubPage[], files: readonly string[]): string {
  const idOf = (name: string) => name.replace(/[^a-z0-9]/gi, '-');
  const items = files.map((name) => {
    const properties =
      name === 'nav.xhtml' ? 'nav' : name.startsWith('cover.') && !name.endsWith('xhtml') ? 'cover-image' : '';
    return (
      `<item id="${idOf(name)}" href="${name}" media-type="${TYPES[name.split('.').at(-1)!]}"` +
      `${properties && ` properties="${properties}"`}/>`
    );
  });
  const spine = pages.map(({ name }) => `<itemref idref="${idOf(name)}"/>`);
  return (
    `${XML}<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="id" xml:lang="${escapeXml(about.lang)}">` +
    `<metadata xmlns:dc="http://purl.org/dc/elements/1.1/">${metadata(about, files)}</metadata>` +
    `<manifest>${items.join('')}</manifest><spine toc="toc-ncx">${spine.join('')}</spine></package>`
  );
}

function metadata(
  { identifier, title, author, publisher, series, seriesNumber, lang }: About,
  files: readonly string[],
) {
  const hasPictures = files.some((name) => /^picture-/.test(name));
  const cover = files.find((name) => /^cover\.(?:png|jpg)$/.test(name));
  const meta = (property: string, value: string) => `<meta property="${property}">${escapeXml(value)}</meta>`;
  return [
    `<dc:identifier id="id">${identifier}</dc:identifier>`,
    `<dc:title>${escapeXml(title)}</dc:title>`,
    `<dc:language>${escapeXml(lang)}</dc:language>`,
    author && `<dc:creator>${escapeXml(author)}</dc:creator>`,
    publisher && `<dc:publisher>${escapeXml(publisher)}</dc:publisher>`,
    meta('dcterms:modified', `${new Date().toISOString().slice(0, 19)}Z`),
    series && `<meta property="belongs-to-collection" id="series">${escapeXml(series)}</meta>`,
    series && '<meta refines="#series" property="collection-type">series</meta>',
    series &&
      /^\d+(?:\.\d+)*$/.test(seriesNumber) &&
      `<meta refines="#series" property="group-position">${seriesNumber}</meta>`,
    cover && `<meta name="cover" content="${cover.replace('.', '-')}"/>`,
    meta('schema:accessMode', 'textual'),
    hasPictures && meta('schema:accessMode', 'visual'),
    meta('schema:accessModeSufficient', 'textual'),
    meta('schema:accessibilityFeature', 'structuralNavigation'),
    meta('schema:accessibilityFeature', 'tableOfContents'),
    hasPictures && meta('schema:accessibilityFeature', 'alternativeText'),
    meta('schema:accessibilityHazard', 'none'),
    meta(
      'schema:accessibilitySummary',
      'Text that flows and can be resized, with headings, contents and described pictures.',
    ),
  ]
    .filter(Boolean)
    .join('');
}
