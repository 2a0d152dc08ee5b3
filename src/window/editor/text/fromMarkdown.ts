import { DOMParser as DocParser, type Node as PmNode, type Schema, Slice } from '@tiptap/pm/model';
import { mdToHtml } from '../../../shared/book/markdown/index.ts';
import { withLineFeeds } from '../../../shared/book/values.ts';
import { liftHeadings } from './liftHeadings.ts';
import { chapterSchema } from './schema.ts';

/** A document of chapter text that is not shown. */
export const markdownToDoc = (md: string): PmNode => parseChapter(chapterSchema(), md);

/** A document of chapter text in the schema of an editor. Blanks in a row stay: the writer typed them. */
export const parseChapter = (schema: Schema, md: string): PmNode =>
  DocParser.fromSchema(schema).parse(chapterBody(md), { preserveWhitespace: true });

/** The chapter as HTML in which every white space belongs to the text. */
function chapterBody(md: string): HTMLElement {
  const { body } = new DOMParser().parseFromString(mdToHtml(md), 'text/html');
  liftHeadings(body);
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (text.data.includes('\n')) text.data = withoutLineFeeds(text);
  }
  return body;
}

const BLOCK = /^(?:[UO]L|BLOCKQUOTE|HR|H\d)$/;

/** A line feed is a space, but nothing after a line break and between a list item's words and its next block. */
function withoutLineFeeds({ data, previousSibling, nextSibling }: Text): string {
  let text = data;
  if (previousSibling?.nodeName === 'BR') text = text.replace(/^\n/, '');
  if (nextSibling && BLOCK.test(nextSibling.nodeName)) text = text.replace(/\n$/, '');
  return text.replaceAll('\n', ' ');
}

/** Chapter text to be put into the middle of other text; null when it is empty. Only blank lines part paragraphs. */
export function markdownToSlice(schema: Schema, md: string): Slice | null {
  const oneLineParagraphs = withLineFeeds(md)
    .trim()
    .replace(/(?<=[^\n\\])\n(?!\n|>)/g, ' '); // a backslash makes a line break, and each line of a quote says so
  const { content } = parseChapter(schema, oneLineParagraphs);
  if (!content.textBetween(0, content.size, '', ' ')) return null;
  const isOpen = content.firstChild?.isTextblock && content.lastChild?.isTextblock;
  return isOpen ? new Slice(content, 1, 1) : Slice.maxOpen(content);
}
