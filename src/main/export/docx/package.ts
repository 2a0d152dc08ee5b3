import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { Manifest, Run, StickyNote } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { ReferenceNote } from '../../../shared/references/bookReferences.ts';
import { escapeXml } from '../../xml.ts';
import { documentLanguage, type ExportOptions } from '../exportOptions.ts';
import { type LoadedPicture, loadPictures } from '../loadPictures.ts';
import { type PackedFile, type Pieces, packed } from '../packed.ts';
import { areReadFromRight } from '../readingDirection.ts';
import { readUpright } from '../readUpright.ts';
import { buildDocumentXml, type DocumentParts, numFmt } from './document.ts';
import { DECLARATION, declare, NAMESPACES, paragraph, runXml, textRun } from './xml.ts';

/** What every document begins with: styles, settings, fonts and a theme. */
const TEMPLATE_DIR = fileURLToPath(new URL('../../docx-template/', import.meta.url));
const TEMPLATE_PARTS = [
  'word/styles.xml',
  'word/settings.xml',
  'word/numbering.xml',
  'word/fontTable.xml',
  'word/webSettings.xml',
  'word/footnotes.xml',
  'word/theme/theme1.xml',
];

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const WORD_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml';

/** A book as a Word document. */
export async function buildDocx(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  options: ExportOptions = {},
): Promise<Pieces> {
  const { includeNotes = false, banner = null, refs = null, pcn = '' } = options;
  const pictures = options.pictures ?? (await loadPictures(options.bookDir, texts));
  const parts: DocumentParts = { comments: [], footnotes: [], endnotes: [] };
  const notes = includeNotes ? (options.notes ?? null) : null;
  const document = buildDocumentXml(m, texts, { ...options, pictures, notes, banner, refs }, parts);
  const readable = [...pictures.values()].filter((picture) => picture !== null);
  const contents: Contents = {
    pictures: readable,
    bannerUrl: banner?.url,
    hasNotes: parts.footnotes.length + parts.endnotes.length > 0,
    hasComments: parts.comments.length > 0,
  };
  const moment = `${new Date().toISOString().slice(0, 19)}Z`;
  const language = Object.values(documentLanguage(m)).join('-');

  const files: PackedFile[] = [];
  const add = (name: string, content: PackedFile['content']) => files.push({ name, content });
  add('[Content_Types].xml', contentTypes(contents));
  add('_rels/.rels', PACKAGE_RELATIONS);
  add('word/_rels/document.xml.rels', documentRelations(contents));
  for (const picture of readable) add(`word/${mediaFile(picture)}`, () => readUpright(picture));
  if (banner) add('word/media/marrowleaf-logo.png', banner.png);
  for (const part of TEMPLATE_PARTS) {
    const template = (await readFile(TEMPLATE_DIR + part, 'utf8')).replaceAll('"en-US"', `"${language}"`);
    add(part, contents.hasNotes ? withNotes(part, template, parts) : template);
  }
  if (contents.hasNotes) add('word/endnotes.xml', notesPartXml('endnote', parts.endnotes));
  add('word/document.xml', document);
  if (contents.hasComments) add('word/comments.xml', commentsXml(parts.comments, textOf(m.author) || 'Author', moment));
  add('docProps/core.xml', coreProperties(m, pcn, moment));
  add('docProps/app.xml', APP_PROPERTIES);
  return packed(files);
}

interface Contents {
  pictures: readonly LoadedPicture[];
  bannerUrl: string | undefined;
  hasNotes: boolean;
  hasComments: boolean;
}

const mediaFile = ({ n, type }: LoadedPicture) => `media/image${n}.${type}`;

function contentTypes({ hasNotes, hasComments }: Contents): string {
  const defaults = [
    ['rels', 'application/vnd.openxmlformats-package.relationships+xml'],
    ['xml', 'application/xml'],
    ['png', 'image/png'],
    ['jpeg', 'image/jpeg'],
  ].map(([extension, type]) => `<Default Extension="${extension}" ContentType="${type}"/>`);
  const word = (kind: string): [string, string] => [`/word/${kind}.xml`, `${WORD_TYPE}.${kind}+xml`];
  const overrides: [string, string][] = [
    ['/word/document.xml', `${WORD_TYPE}.document.main+xml`],
    ...['styles', 'settings', 'numbering', 'fontTable', 'webSettings', 'footnotes'].map(word),
    ...(hasNotes ? [word('endnotes')] : []),
    ['/word/theme/theme1.xml', 'application/vnd.openxmlformats-officedocument.theme+xml'],
    ...(hasComments ? [word('comments')] : []),
    ['/docProps/core.xml', 'application/vnd.openxmlformats-package.core-properties+xml'],
    ['/docProps/app.xml', 'application/vnd.openxmlformats-officedocument.extended-properties+xml'],
  ];
  const listed = overrides.map(([name, type]) => `<Override PartName="${name}" ContentType="${type}"/>`);
  return `${DECLARATION}<Types xmlns="${PACKAGE}/content-types">${[...defaults, ...listed].join('')}</Types>`;
}

type Relation = [id: string, type: string, target: string, isExternal?: boolean];

const relations = (list: readonly Relation[]): string =>
  `${DECLARATION}<Relationships xmlns="${PACKAGE}/relationships">${list
    .map(([id, type, target, isExternal]) => {
      const mode = isExternal ? ' TargetMode="External"' : '';
      return `<Relationship Id="${id}" Type="${type}" Target="${escapeXml(target)}"${mode}/>`;
    })
    .join('')}</Relationships>`;

const PACKAGE_RELATIONS = relations([
  ['rId1', `${NAMESPACES.r}/officeDocument`, 'word/document.xml'],
  ['rId2', `${PACKAGE}/relationships/metadata/core-properties`, 'docProps/core.xml'],
  ['rId3', `${NAMESPACES.r}/extended-properties`, 'docProps/app.xml'],
]);

function documentRelations({ pictures, bannerUrl, hasNotes, hasComments }: Contents): string {
  const fixed = ['styles', 'settings', 'numbering', 'fontTable', 'webSettings', 'footnotes'];
  const list: Relation[] = [
    ...fixed.map((name, at): Relation => [`rId${at + 1}`, `${NAMESPACES.r}/${name}`, `${name}.xml`]),
    ['rId7', `${NAMESPACES.r}/theme`, 'theme/theme1.xml'],
  ];
  if (hasNotes) list.push(['rId8', `${NAMESPACES.r}/endnotes`, 'endnotes.xml']);
  if (hasComments) list.push(['rIdComments', `${NAMESPACES.r}/comments`, 'comments.xml']);
  for (const picture of pictures) list.push([`rIdPic${picture.n}`, `${NAMESPACES.r}/image`, mediaFile(picture)]);
  if (bannerUrl) {
    list.push(['rIdBannerLogo', `${NAMESPACES.r}/image`, 'media/marrowleaf-logo.png']);
    list.push(['rIdBannerLink', `${NAMESPACES.r}/hyperlink`, bannerUrl, true]);
  }
  return relations(list);
}

/** A template part in a document with notes. */
function withNotes(part: string, template: string, { footnotes, endnotes }: DocumentParts): string {
  if (part === 'word/footnotes.xml') return notesPartXml('footnote', footnotes);
  if (part !== 'word/settings.xml') return template;
  const separators = (kind: string) => `<w:${kind} w:id="-1"/><w:${kind} w:id="0"/>`;
  const settings =
    `<w:footnotePr>${separators('footnote')}</w:footnotePr><w:endnotePr><w:pos w:val="docEnd"/>` +
    `<w:numFmt w:val="${numFmt(endnotes[0]?.markers)}"/>${separators('endnote')}</w:endnotePr>`;
  return template.replace('<w:rsids>', `${settings}<w:rsids>`);
}

/** The notes of one kind, numbered by Word as the document refers to them. */
export function notesPartXml(
  kind: 'footnote' | 'endnote',
  list: readonly Pick<ReferenceNote, 'paras'>[],
  runs: (runs: readonly Run[]) => string = (all) => all.map((run) => runXml(run, '', areReadFromRight(all))).join(''),
): string {
  const line = '<w:pPr><w:spacing w:after="0" w:line="240" w:lineRule="auto"/></w:pPr>';
  const separator = (id: number, name: string) =>
    `<w:${kind} w:type="${name}" w:id="${id}"><w:p>${line}<w:r><w:${name}/></w:r></w:p></w:${kind}>`;
  const number = `<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:${kind}Ref/></w:r>${textRun(' ')}`;
  const notes = list.map(({ paras }, at) => {
    const content = (paras.length ? paras : [[]])
      .map((para, at) =>
        paragraph((at === 0 ? number : '') + runs(para), {
          style: 'FootnoteText',
          isFromRight: areReadFromRight(para),
        }),
      )
      .join('');
    return `<w:${kind} w:id="${at + 1}">${content}</w:${kind}>`;
  });
  const content = [separator(-1, 'separator'), separator(0, 'continuationSeparator'), ...notes].join('');
  return `${DECLARATION}<w:${kind}s${declare('w', 'r')}>${content}</w:${kind}s>`;
}

function commentsXml(comments: readonly StickyNote[], author: string, moment: string): string {
  const written = comments.map(({ text, updated, created }, id) => {
    const date = (updated || created || moment).replace(/\.\d+Z$/, 'Z');
    const lines = text.split(/\r?\n/).map((line) => paragraph(line && textRun(line)));
    return (
      `<w:comment w:id="${id}" w:author="${escapeXml(author)}" w:date="${escapeXml(date)}" ` +
      `w:initials="${escapeXml(author.slice(0, 2))}">${lines.join('')}</w:comment>`
    );
  });
  return `${DECLARATION}<w:comments${declare('w')}>${written.join('')}</w:comments>`;
}

function coreProperties(m: Manifest, pcn: string, moment: string): string {
  const time = (name: string) => `<dcterms:${name} xsi:type="dcterms:W3CDTF">${moment}</dcterms:${name}>`;
  return (
    `${DECLARATION}<cp:coreProperties xmlns:cp="${PACKAGE}/metadata/core-properties" ` +
    'xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/" ' +
    'xmlns:dcmitype="http://purl.org/dc/dcmitype/" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">' +
    `<dc:title>${escapeXml(textOf(m.title))}</dc:title><dc:creator>${escapeXml(textOf(m.author))}</dc:creator>` +
    `${pcn && `<cp:keywords>PCN ${escapeXml(pcn)}</cp:keywords>`}${time('created')}${time('modified')}</cp:coreProperties>`
  );
}

const APP_PROPERTIES =
  `${DECLARATION}<Properties xmlns="http://schemas.openxmlformats.org/officeDocument/2006/extended-properties" ` +
  'xmlns:vt="http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes">' +
  '<Application>Marrowleaf</Application></Properties>';
