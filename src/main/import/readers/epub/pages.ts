import { countWords } from '../../../../shared/book/markdown/index.ts';
import { oneLine } from '../../../../shared/book/values.ts';
import type { ImportParagraph } from '../../../../shared/import/paragraphs.ts';
import { isSentence } from '../../detection/classify.ts';
import { copyrightLength } from '../../detection/ownPages.ts';
import type { PageContent } from './content.ts';

export interface EpubPage {
  /** What the e-book says that it is. */
  types: string;
  content: PageContent;
}

/** From so many words on, a page is text of the book. */
const MUCH_TEXT = 400;
/** Words of a sentence that stands on no title page: "Translated by Ada." is shorter. */
const SENTENCE = 8;
const RIGHTS = /all rights reserved|\bisbn\b/i;
/** Before the text, this is enough; after it, a page about the author may thank a photographer so. */
const COPYRIGHT = /©|copyright (?:©|\(c\)|\d)/i;

/**
 * The name of each page that is left out, since this program makes its own: "cover", "title page" and the like. Many
 * e-books don't say what their pages are.
 */
export function leftOutPages(
  pages: readonly EpubPage[],
  title: string,
  coverId: string | undefined,
): (string | undefined)[] {
  const long = Math.min(MUCH_TEXT, Math.max(...pages.map(({ content }) => content.words)));
  const isLong = ({ content }: EpubPage) => content.words >= long;
  const [first, last] = [pages.findIndex(isLong), pages.findLastIndex(isLong)];

  return pages.map(({ types, content }, at) => {
    const { paras, words, links, linked } = content;
    const is = (type: string) => new RegExp(`\\b${type}\\b`, 'i').test(types);
    const showsCover = paras.length > 0 && paras.every(({ figure }) => figure && figure.imageId === coverId);
    if ((is('cover') && words < 20) || showsCover) return 'cover';

    const opensWithTitle = at < first && words <= 60 && isSame(paras.find(({ text }) => text)?.text, title);
    // A converter may put the title over a dedication, too.
    const tells = paras.some(isTold);
    if ((is('(?:half)?-?title-?page') && words < 250) || (opensWithTitle && !tells)) return 'title page';

    const isTyped = is('copyright-page') && words < 1000;
    const names = (pattern: RegExp) => paras.some(({ text }) => pattern.test(text));
    const isFound =
      words < MUCH_TEXT && ((at < first && names(COPYRIGHT)) || ((at < first || at > last) && names(RIGHTS)));
    if (isTyped || isFound) return 'copyright page';

    const isContents = links >= 3 && linked >= 0.6;
    if (!isContents && !(is('toc') && (words < 1000 || linked >= 0.3))) return undefined;
    return isSame(paras[0]?.text, 'Index') ? 'index' : 'contents';
  });
}

const isTold = ({ text }: ImportParagraph): boolean => isSentence(text) && countWords(text) >= SENTENCE;

/**
 * What of a page is text of the book, by the name under which it is left out. A foreword can stand above the contents, and
 * an epigraph below the copyright.
 */
export function textOf({ content: { paras, entries } }: EpubPage, leftOutAs: string | undefined): ImportParagraph[] {
  if (leftOutAs === undefined) return paras;
  if (leftOutAs === 'copyright page') return paras.slice(copyrightLength(paras)).filter(isTold);
  const isText = (para: ImportParagraph) =>
    !entries.has(para) && (isTold(para) || RIGHTS.test(para.text) || COPYRIGHT.test(para.text));
  return leftOutAs === 'contents' ? paras.filter(isText) : [];
}

const isSame = (text: string | undefined, title: string): boolean =>
  text !== undefined && title !== '' && oneLine(text).toLowerCase() === title.toLowerCase();
