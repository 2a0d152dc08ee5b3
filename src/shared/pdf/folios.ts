import { toRoman } from '../book/pdfOptions/index.ts';
import type { PdfFolioOptions, PdfOptions } from '../book/types.ts';
import { numberOr } from '../book/values.ts';
import type { PageKind, PageRole, PageSection } from './types.ts';

/** The page numbers of a book, page by page. */
export interface Folios {
  /** The number as text, empty for a page without one. Contents and index name it even where it is not printed. */
  labels: string[];
  /** Whether the number is printed on the page. */
  show: boolean[];
}

/** The pages of the front matter that hold something to read. */
const CONTENT_ROLES: ReadonlySet<PageRole> = new Set(['toc', 'opener', 'text', 'dedication', 'blank']);
const NEVER_SHOWN: ReadonlySet<PageRole> = new Set(['cover', 'halfTitle', 'title', 'copyright', 'dedication']);

/** Numbers the pages of a book. */
export function assignFolios(pages: readonly PageKind[], { folio }: Pick<PdfOptions, 'folio'>): Folios {
  const labels = pages.map(() => '');
  const startAt = numberOr(folio.bodyStartAt, 1) || 1;
  const frontStart = frontStartOf(pages, folio);
  const isLeftOut = (page: PageKind) =>
    folio.frontCount === 'content' && page.section === 'front' && !CONTENT_ROLES.has(page.role);
  const number = (from: number, first: number, print: (n: number) => string, section?: PageSection) => {
    let next = first;
    for (const [at, page] of pages.entries()) {
      if (at < from || (section && page.section !== section) || isLeftOut(page)) continue;
      labels[at] = print(next);
      next += 1;
    }
  };

  if (isContinuous(folio)) {
    number(frontStart, startAt, String);
  } else {
    if (folio.frontStyle !== 'none') number(frontStart, 1, (n) => toRoman(n, folio.frontStyle === 'Roman'), 'front');
    const body = indexOr(pages, ({ section }) => section === 'body', pages.length);
    const chapter = indexOr(pages, ({ section, role }) => section === 'body' && role === 'opener', body);
    number(folio.bodyStart === 'firstChapter' ? chapter : body, startAt, String);
  }

  return { labels, show: pages.map((page, at) => labels[at] !== '' && showsFolio(page, folio)) };
}

/** Whether a page that has a number shows it. */
export function showsFolio({ role, section }: PageKind, folio: PdfFolioOptions): boolean {
  if (folio.position === 'none' || NEVER_SHOWN.has(role)) return false;
  if (section === 'front' && folio.frontStyle === 'none' && !isContinuous(folio)) return false;
  if (role === 'blank') return folio.onBlank;
  if (role === 'part') return folio.onParts;
  return role !== 'opener' || folio.onOpeners === 'show';
}

/** Whether one count runs through the whole book. */
export const isContinuous = ({ frontStyle, bodyStart }: PdfFolioOptions): boolean =>
  frontStyle === 'continuous' || bodyStart === 'continue';

const indexOr = (pages: readonly PageKind[], test: (page: PageKind) => boolean, fallback: number): number => {
  const at = pages.findIndex(test);
  return at < 0 ? fallback : at;
};

/** The page on which the front matter's count begins. */
function frontStartOf(pages: readonly PageKind[], { frontStart }: PdfFolioOptions): number {
  const tests: Record<PdfFolioOptions['frontStart'], (page: PageKind) => boolean> = {
    first: ({ section }) => section !== 'cover',
    title: ({ role }) => role === 'title',
    toc: ({ role }) => role === 'toc',
    frontmatter: ({ role, section }) =>
      section === 'front' && (role === 'toc' || role === 'opener' || role === 'dedication'),
  };
  return Object.hasOwn(tests, frontStart) ? indexOr(pages, tests[frontStart], 0) : 0;
}
