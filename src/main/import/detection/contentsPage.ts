import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';

/** Dots or a tab, and a page number at the end. */
const TOC_LINE_RE = /(?:(?:\.\s?){3,}|…\s?|\t\s*)(?:\d{1,4}|[ivxlc]{1,7})\s*$/i;

const isLeaderLine = ({ figure, text }: ImportParagraph): boolean =>
  !figure && !text.includes('\n') && text.trim().length <= 160 && TOC_LINE_RE.test(text.trimEnd());

/** The paragraphs without the document's own contents page. A line with dots and a number stays when it is alone. */
export function withoutContentsPage(paragraphs: readonly ImportParagraph[]): ImportParagraph[] {
  const leaders = paragraphs.map(isLeaderLine);
  return paragraphs.filter(({ tocEntry }, at) => !tocEntry && !(leaders[at] && (leaders[at - 1] || leaders[at + 1])));
}
