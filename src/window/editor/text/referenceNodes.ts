import { mergeAttributes, Node } from '@tiptap/core';
import { citationToMd } from '../../../shared/book/citations.ts';
import type { CitationItem } from '../../../shared/book/types.ts';
import { objectsOf, textOf } from '../../../shared/book/values.ts';

/**
 * A sign that is not seen. Beside an element without any text the browser tears what is composed there, and an arrow key does
 * not lead out of the paragraph. Lines may break before this one as before a letter.
 */
const NO_WIDTH = '\u200C';

const marker = { inline: true, group: 'inline', atom: true, selectable: true } as const;

/** The marker of a note for the reader. It carries the note's Markdown; its number is drawn over it. */
export const noteRef = Node.create({
  name: 'noteRef',
  ...marker,

  addAttributes: () => ({
    text: {
      default: '',
      parseHTML: (element) => element.dataset.noteText ?? '',
      renderHTML: ({ text }) => ({ 'data-note-text': text }),
    },
  }),

  parseHTML: () => [{ tag: 'sup[data-type="note"]' }],

  renderHTML: ({ HTMLAttributes }) => [
    'sup',
    mergeAttributes(HTMLAttributes, { 'data-type': 'note', class: 'note-ref', contenteditable: 'false' }),
    NO_WIDTH,
  ],
});

/** A citation. Until a style formats it, it shows as it is written. */
export const citeRef = Node.create({
  name: 'citeRef',
  ...marker,

  addAttributes: () => ({
    items: {
      default: [],
      parseHTML: (element) => readItems(element.dataset.cite),
      renderHTML: ({ items }) => ({ 'data-cite': JSON.stringify(items), 'data-label': citationToMd(items) || '[?]' }),
    },
  }),

  parseHTML: () => [{ tag: 'span[data-type="cite"]' }],

  renderHTML: ({ HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { 'data-type': 'cite', class: 'cite-ref', contenteditable: 'false' }),
    NO_WIDTH,
  ],
});

/** Other pages may bring anything along in what is pasted; one item that cannot be written would hold up every save. */
function readItems(json = '[]'): CitationItem[] {
  try {
    return objectsOf(JSON.parse(json)).map(({ key, prefix, suffix, suppressAuthor }) => ({
      key: textOf(key),
      prefix: textOf(prefix),
      suffix: textOf(suffix),
      suppressAuthor: suppressAuthor === true,
    }));
  } catch {
    return [];
  }
}
