import { decodeHTMLStrict } from 'entities';
import { SaxesParser } from 'saxes';
import { tooLarge } from './archive.ts';

/** An element of a document, its children and texts in their order. Names have their prefixes as written. */
export interface XmlNode {
  name: string;
  attributes: Record<string, string>;
  children: (XmlNode | string)[];
}

/**
 * The text of an XML file: by its byte order mark, else by the encoding that it names, else in UTF-8. A name that can be read
 * byte by byte is not in UTF-16, though some programs call it so.
 */
export function xmlText(bytes: Uint8Array): string {
  const [first, second] = bytes;
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 200));
  const named = /^<\?xml[^>]*\sencoding\s*=\s*["'](?!utf-16)([\w.:-]+)["']/i.exec(start)?.[1];
  const encoding =
    first === 0xff && second === 0xfe ? 'utf-16le' : first === 0xfe && second === 0xff ? 'utf-16be' : named;
  return decoderOf(encoding).decode(bytes);
}

function decoderOf(encoding = 'utf-8'): TextDecoder {
  try {
    return new TextDecoder(encoding);
  } catch {
    return new TextDecoder();
  }
}

/** The characters that HTML has names for. Entities that a file defines itself are never resolved: they can grow without end. */
const NAMED_CHARACTERS: Record<string, string> = new Proxy(
  {},
  {
    get(_, name) {
      const text = decodeHTMLStrict(`&${String(name)};`);
      return text.startsWith('&') && text.length > 1 ? undefined : text;
    },
  },
);

/** Deeper than any document nests its elements, and shallow enough to walk through. */
const MAX_DEPTH = 500;
/** Ten times those of a very long novel. Many more would keep the computer busy until the memory is used up. */
export const MAX_ELEMENTS = 3_000_000;

/** Reads a whole XML file as a tree. */
export function xmlTree(bytes: Uint8Array): XmlNode {
  const parser = new SaxesParser();
  parser.ENTITIES = NAMED_CHARACTERS;
  const top: XmlNode = { name: '', attributes: {}, children: [] };
  const open = [top];
  let elements = 0;
  const refuse = (cause: unknown) => {
    throw new Error('This document is damaged: its text is incomplete or garbled.', { cause });
  };
  parser.on('error', refuse);
  parser.on('opentag', ({ name, attributes }) => {
    if (++elements > MAX_ELEMENTS) throw tooLarge();
    const node: XmlNode = { name, attributes, children: [] };
    open.at(-1)!.children.push(node);
    if (open.push(node) > MAX_DEPTH) refuse('Too deep');
  });
  parser.on('closetag', () => {
    open.pop();
  });
  const addText = (text: string) => {
    open.at(-1)!.children.push(text);
  };
  parser.on('text', addText);
  parser.on('cdata', addText);
  parser.write(xmlText(bytes)).close();
  return top.children.find((child) => typeof child !== 'string') as XmlNode;
}

/** The first child element of a name. */
export const childOf = (node: XmlNode | undefined, name: string): XmlNode | undefined =>
  node?.children.find((child): child is XmlNode => typeof child !== 'string' && child.name === name);

/** The elements of a name anywhere below, in the order of the text, but none inside another. */
export function descendantsOf(node: XmlNode | undefined, name: string): XmlNode[] {
  const found: XmlNode[] = [];
  const look = ({ children }: XmlNode) => {
    for (const child of children)
      if (typeof child === 'string') continue;
      else if (child.name === name) found.push(child);
      else look(child);
  };
  if (node) look(node);
  return found;
}

export const descendantOf = (node: XmlNode | undefined, name: string): XmlNode | undefined =>
  descendantsOf(node, name)[0];

/** The child elements, without the text between them. */
export const elementsOf = (node: XmlNode | undefined): XmlNode[] =>
  (node?.children ?? []).filter((child) => typeof child !== 'string');
