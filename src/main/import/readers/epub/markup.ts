import { Parser } from 'htmlparser2';
import { tooLarge } from '../archive.ts';
import { MAX_ELEMENTS, type XmlNode, xmlText } from '../xmlTree.ts';

/** Deeper elements stand beside each other: unclosed ones nest without end. */
const MAX_DEPTH = 300;

/**
 * Reads a file of an e-book as a tree, however badly it is written: devices show such books, too. Names are in lower case
 * and without their prefix.
 */
export function markupTree(bytes: Uint8Array, isXml = false): XmlNode {
  const top: XmlNode = { name: '', attributes: {}, children: [] };
  const open = [top];
  let elements = 0;
  const parser = new Parser(
    {
      onopentag(name, given) {
        if (++elements > MAX_ELEMENTS) throw tooLarge();
        const attributes = Object.fromEntries(Object.entries(given).map(([key, value]) => [localName(key), value]));
        const node: XmlNode = { name: localName(name), attributes, children: [] };
        const parent = open.at(-1)!;
        parent.children.push(node);
        open.push(open.length > MAX_DEPTH ? parent : node);
      },
      onclosetag() {
        open.pop();
      },
      ontext(text) {
        open.at(-1)!.children.push(text);
      },
    },
    { xmlMode: isXml, recognizeSelfClosing: true, recognizeCDATA: true },
  );
  parser.write(xmlText(bytes));
  parser.end();
  return top;
}

const localName = (name: string): string => name.slice(name.indexOf(':') + 1).toLowerCase();

/** All text inside an element. */
export const textIn = (node: XmlNode): string =>
  node.children.map((child) => (typeof child === 'string' ? child : textIn(child))).join('');
