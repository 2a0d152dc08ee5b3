import type { ImportParagraph, ImportPicture } from '../../../../shared/import/paragraphs.ts';
import { type Archive, openArchive } from '../archive.ts';
import { PackagePictures } from '../packagePictures.ts';
import { checkedLength } from '../textLimit.ts';
import { childOf, descendantOf, descendantsOf, elementsOf, type XmlNode } from '../xmlTree.ts';
import { readContent } from './content.ts';
import { type EpubDetails, readMetadata } from './details.ts';
import { readStyleSheet, type StyleSheet } from './looks.ts';
import { markupTree, textIn } from './markup.ts';
import { openPackage, pathFrom } from './package.ts';
import { type EpubPage, leftOutPages, textOf } from './pages.ts';

export type { EpubDetails } from './details.ts';

export interface EpubManuscript {
  paras: ImportParagraph[];
  images: ImportPicture[];
  /** The e-book's own; empty for none. */
  coreTitle: string;
  coreSubtitle: string;
  coreAuthor: string;
  cover: { data: Uint8Array } | null;
  /** Texts in which publishing details may stand. */
  metaText: string[];
  details: EpubDetails;
  /** The names of the pages that were left out: "cover", "contents". */
  leftOut: string[];
}

/** Reads an e-book of EPUB 2 or 3, without the pages that this program makes itself. */
export async function readEpub(bytes: Buffer): Promise<EpubManuscript> {
  const archive = await openArchive(bytes);
  const { metadata, spine, coverPath } = await openPackage(archive);
  const { title, subtitle, author, details } = readMetadata(metadata);
  const pictures = new PackagePictures();
  const stylesOf = styleReader(archive);

  const pages: EpubPage[] = [];
  let length = 0;
  for (const { path, types } of spine) {
    const source = await archive.read(path);
    if (!source) continue;
    const tree = markupTree(source);
    const pictureOf = (address: string) => {
      const picture = pathFrom(path, address);
      return archive.has(picture) ? pictures.take(picture) : undefined;
    };
    const content = readContent(tree, { styles: await stylesOf(path, tree), pictureOf });
    length = checkedLength(content.paras, length);
    pages.push({ types: `${types} ${typesOf(tree)}`, content });
  }

  const names = leftOutPages(pages, title, coverPath && pictures.take(coverPath));
  const paras = pages.flatMap((page, at) => textOf(page, names[at]));
  const cover = coverPath === undefined ? null : await archive.read(coverPath).catch(() => null);
  return {
    paras,
    images: await pictures.load(archive, paras),
    coreTitle: title,
    coreSubtitle: subtitle,
    coreAuthor: author,
    cover: cover && { data: cover },
    metaText: pages
      .filter((_, at) => names[at] === 'copyright page')
      .map(({ content }) => content.paras.map(({ text }) => text).join('\n')),
    details,
    leftOut: [...new Set(names.filter((name) => name !== undefined))],
  };
}

/** What a page says of itself, on its body or on the one section in it. */
function typesOf(tree: XmlNode): string {
  const body = descendantOf(tree, 'body');
  const [section, ...more] = elementsOf(body);
  const whole = [body, ...(more.length ? [] : [section])];
  return whole.map((node) => node?.attributes.type ?? '').join(' ');
}

/** Reads the style sheets that a page uses, each file once. */
function styleReader(archive: Archive): (path: string, page: XmlNode) => Promise<StyleSheet> {
  const sheets = new Map<string, StyleSheet>();
  const sheetAt = async (path: string): Promise<StyleSheet> => {
    const source = sheets.has(path) ? null : await archive.read(path);
    const sheet = sheets.get(path) ?? readStyleSheet(source?.toString() ?? '');
    sheets.set(path, sheet);
    return sheet;
  };
  return async (path, page) => {
    const head = descendantOf(page, 'head');
    const looks = new Map<string, object>();
    const add = (sheet: StyleSheet) => {
      for (const [selector, look] of sheet) looks.set(selector, { ...looks.get(selector), ...look });
    };
    for (const link of descendantsOf(head, 'link'))
      if (/stylesheet/i.test(link.attributes.rel ?? '')) add(await sheetAt(pathFrom(path, link.attributes.href ?? '')));
    const own = childOf(head, 'style');
    if (own) add(readStyleSheet(textIn(own)));
    return looks;
  };
}
