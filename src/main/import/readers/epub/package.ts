import { posix } from 'node:path';
import { oneLine } from '../../../../shared/book/values.ts';
import type { Archive } from '../archive.ts';
import { childOf, descendantOf, descendantsOf, elementsOf, type XmlNode } from '../xmlTree.ts';
import { markupTree, textIn } from './markup.ts';

/** A file of the e-book's text. */
interface SpineFile {
  path: string;
  /** What the e-book says that it is: "cover", "toc" and the like. */
  types: string;
}

export interface EpubPackage {
  metadata: XmlNode | undefined;
  /** In reading order, each file once. */
  spine: SpineFile[];
  coverPath: string | undefined;
}

/** Scrambled fonts are no protection: the text is there for all. */
const FONT_SCRAMBLING = new Set(['http://www.idpf.org/2008/embedding', 'http://ns.adobe.com/pdf/enc#RC']);

export async function openPackage(archive: Archive): Promise<EpubPackage> {
  const encryption = await archive.read('META-INF/encryption.xml');
  const methods = encryption ? descendantsOf(markupTree(encryption, true), 'encrypteddata') : [];
  const isProtected = methods.some(
    (data) => !FONT_SCRAMBLING.has(childOf(data, 'encryptionmethod')?.attributes.algorithm ?? ''),
  );
  if (isProtected)
    throw new Error(
      'This e-book is protected against copying (DRM), so its text cannot be read. Import an unprotected copy of it.',
    );

  const container = await archive.read('META-INF/container.xml');
  const root = container && descendantOf(markupTree(container, true), 'rootfile')?.attributes['full-path'];
  const path = root || archive.names.find((name) => name.toLowerCase().endsWith('.opf'));
  const source = path === undefined ? null : await archive.read(path);
  if (path === undefined || !source)
    throw new Error('This file does not look like an e-book (its list of contents is missing).');
  return readPackage(archive, path, markupTree(source, true));
}

async function readPackage(archive: Archive, path: string, tree: XmlNode): Promise<EpubPackage> {
  const items = new Map(
    elementsOf(descendantOf(tree, 'manifest')).map(({ attributes }) => [
      attributes.id ?? '',
      { path: pathFrom(path, attributes.href ?? ''), properties: attributes.properties ?? '' },
    ]),
  );
  const types = new Map<string, string>();
  const addType = (file: string, type = '') => types.set(file, `${types.get(file) ?? ''} ${type}`);
  for (const { attributes } of elementsOf(descendantOf(tree, 'guide')))
    addType(pathFrom(path, attributes.href ?? ''), attributes.type);
  for (const item of items.values()) {
    if (!/\bnav\b/.test(item.properties)) continue;
    addType(item.path, 'toc');
    for (const [file, type] of await landmarksIn(archive, item.path)) addType(file, type);
  }

  const files = elementsOf(descendantOf(tree, 'spine')).flatMap(
    ({ attributes }) => items.get(attributes.idref ?? '')?.path ?? [],
  );
  const metadata = descendantOf(tree, 'metadata');
  const named = elementsOf(metadata).find(({ attributes }) => attributes.name === 'cover')?.attributes.content ?? '';
  const cover = [...items.values()].find(({ properties }) => /\bcover-image\b/.test(properties)) ?? items.get(named);
  return {
    metadata,
    spine: [...new Set(files)].map((file) => ({ path: file, types: types.get(file) ?? '' })),
    coverPath: cover?.path,
  };
}

/** What the navigation file says of other files. */
async function landmarksIn(archive: Archive, path: string): Promise<[file: string, type: string][]> {
  const source = await archive.read(path);
  const navs = source ? descendantsOf(markupTree(source), 'nav') : [];
  return navs
    .filter(({ attributes }) => attributes.type === 'landmarks')
    .flatMap((nav) => descendantsOf(nav, 'a'))
    .map(({ attributes }) => [pathFrom(path, attributes.href ?? ''), attributes.type ?? '']);
}

/** The file that an address in another file leads to. */
export function pathFrom(file: string, address: string): string {
  const path = address.replace(/[?#].*$/s, '');
  return posix.join(posix.dirname(file), decoded(path)).replace(/^\/+/, '');
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

/** The text of an element on one line. */
export const textOfNode = (node: XmlNode | undefined): string => (node ? oneLine(textIn(node)) : '');
