import type { RunMarks } from '../../../../shared/import/paragraphs.ts';
import type { XmlNode } from '../xmlTree.ts';
import { type Look, lookOf, type StyleSheet } from './looks.ts';

/** What holds for the text inside an element, by itself and by all around it. */
export interface Place {
  marks: RunMarks;
  center: boolean;
  /** Of the heading that it is. */
  level: number | null;
  isQuote: boolean;
  item?: ListItem;
  isLink: boolean;
  isRaised: boolean;
  /** Its line ends and blanks count. */
  isVerbatim: boolean;
}

interface ListItem {
  mark: string;
  /** A paragraph of it has its mark already. */
  hasBegun: boolean;
}

export const OUTERMOST: Place = {
  marks: {},
  center: false,
  level: null,
  isQuote: false,
  isLink: false,
  isRaised: false,
  isVerbatim: false,
};

const ITALIC = new Set(['i', 'em', 'cite', 'dfn', 'var']);
const BOLD = new Set(['b', 'strong']);
const STRUCK = new Set(['s', 'strike', 'del']);

/** What the style sheet says of an element and of its classes, then what its own style says. */
export function lookAt({ name, attributes }: XmlNode, styles: StyleSheet): Look {
  const classes = attributes.class?.split(/\s+/) ?? [];
  const looks = [name, ...classes.map((each) => `.${each}`), ...classes.map((each) => `${name}.${each}`)];
  return Object.assign(
    {},
    ...looks.map((selector) => styles.get(selector)),
    attributes.align === 'center' && { center: true },
    attributes.style && lookOf(attributes.style),
  );
}

export function placeIn({ name, attributes }: XmlNode, around: Place, look: Look): Place {
  const heading = /^h([1-6])$/.exec(name)?.[1];
  // How a heading looks as a whole is no emphasis.
  const { bold, italic } = heading ? { bold: false, italic: false } : look;
  const { marks } = around;
  return {
    ...around,
    marks: {
      b: BOLD.has(name) || Boolean(bold ?? marks.b),
      i: ITALIC.has(name) || Boolean(italic ?? marks.i),
      s: STRUCK.has(name) || Boolean(look.struck ?? marks.s),
    },
    center: name === 'center' || (look.center ?? around.center),
    level: heading ? Number(heading) : around.level,
    isQuote: around.isQuote || name === 'blockquote',
    isLink: around.isLink || (name === 'a' && isInBook(attributes.href)),
    isRaised: around.isRaised || name === 'sup',
    isVerbatim: around.isVerbatim || name === 'pre',
  };
}

/** Whether an address leads to a place in the e-book itself. */
export const isInBook = (href: string | undefined): boolean => href !== undefined && !/^[a-z][a-z\d+.-]*:/i.test(href);

/** What stands before a paragraph in Markdown. What follows an item's first paragraph stands below its text. */
export function prefixOf({ item, isQuote }: Place): string {
  if (!item) return isQuote ? '> ' : '';
  return item.hasBegun ? ' '.repeat(item.mark.length) : item.mark;
}
