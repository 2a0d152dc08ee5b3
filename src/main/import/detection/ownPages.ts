import { countWords } from '../../../shared/book/markdown/index.ts';
import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import { isTitleLike } from './headings.ts';

/** Pages that the program makes itself: contents, title page and copyright. They are left out, and no other text with them. */

/** From so many words on, a page is text of the book. */
const MUCH_TEXT = 400;
const COPYRIGHT =
  /©|\b(?:copyright|rights reserved|isbn|publish(?:ed|er|ing)|print(?:ed|ing)|edition|library of congress|fiction|permission|cover|www|https?)\b|^[\d\s.]+$/i;

/** Lines on a copyright page that say nothing of rights stand between others that do. */
const LINES_BETWEEN = 3;

/** How many of the paragraphs lead up to the end of the copyright page among them. What follows it can be an epigraph. */
export function copyrightLength(paras: readonly ImportParagraph[]): number {
  let length = 0;
  for (const [at, { text }] of paras.entries()) {
    if (length && at - length > LINES_BETWEEN) break;
    if (COPYRIGHT.test(text)) length = at + 1;
  }
  // The publisher's mark.
  return paras.slice(length).every(({ figure }) => figure) ? paras.length : length;
}

/** How many of the paragraphs below its heading belong to a page. */
export function ownPageLength(page: string, paras: readonly ImportParagraph[]): number {
  const nextPage = paras.findIndex(({ pageBreakBefore }, at) => at > 0 && pageBreakBefore);
  const length = nextPage < 0 ? paras.length : nextPage;
  if (page === 'copyright') return copyrightLength(paras) || length;
  return page === 'title page' ? length : Math.min(length, contentsLength(paras));
}

/** A contents page ends where there is more than titles, or where the first of them comes again, over its chapter. */
function contentsLength(paras: readonly ImportParagraph[]): number {
  const listed = new Set<string>();
  const end = paras.findIndex((para) => {
    const title = para.text.trim().toLowerCase();
    if (para.figure) return false;
    if (!title.split('\n').every(isTitleLike) || listed.has(title)) return true;
    listed.add(title);
    return false;
  });
  return end < 0 ? paras.length : end;
}

/** Whether a page is left out unless the writer wants it. */
export const isLeftOut = (paras: readonly ImportParagraph[]): boolean =>
  paras.every(({ figure, text }) => figure || isTitleLike(text)) ||
  countWords(paras.map(({ text }) => text).join(' ')) < MUCH_TEXT;
