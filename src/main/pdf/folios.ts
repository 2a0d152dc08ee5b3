import { partChapterRunning, partRunning, toRoman } from '../../shared/book/pdfOptions/index.ts';
import type { Manifest, PdfFolioOptions, PdfOptions, PdfRunningOptions } from '../../shared/book/types.ts';
import { numberOr, textOf } from '../../shared/book/values.ts';
import type { LayoutPage, PageRole, PageSection } from './pages.ts';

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
export function assignFolios(pages: readonly LayoutPage[], { folio }: Pick<PdfOptions, 'folio'>): Folios {
  const labels = pages.map(() => '');
  const startAt = numberOr(folio.bodyStartAt, 1) || 1;
  const frontStart = frontStartOf(pages, folio);
  const isLeftOut = (page: LayoutPage) =>
    folio.frontCount === 'content' && page.section === 'front' && !CONTENT_ROLES.has(page.role);
  const number = (from: number, first: number, print: (n: number) => string, section?: PageSection) => {
    let next = first;
    for (const [at, page] of pages.entries()) {
      if (at < from || (section && page.section !== section) || isLeftOut(page)) continue;
      labels[at] = print(next);
      next += 1;
    }
  };

  const isContinuous = folio.frontStyle === 'continuous' || folio.bodyStart === 'continue';
  if (isContinuous) {
    number(frontStart, startAt, String);
  } else {
    if (folio.frontStyle !== 'none') number(frontStart, 1, (n) => toRoman(n, folio.frontStyle === 'Roman'), 'front');
    const body = indexOr(pages, ({ section }) => section === 'body', pages.length);
    const chapter = indexOr(pages, ({ section, role }) => section === 'body' && role === 'opener', body);
    number(folio.bodyStart === 'firstChapter' ? chapter : body, startAt, String);
  }

  const hidesFront = !isContinuous && folio.frontStyle === 'none';
  const isShown = ({ role, section }: LayoutPage): boolean => {
    if (folio.position === 'none' || NEVER_SHOWN.has(role) || (hidesFront && section === 'front')) return false;
    if (role === 'blank') return folio.onBlank;
    if (role === 'part') return folio.onParts;
    return role !== 'opener' || folio.onOpeners === 'show';
  };
  return { labels, show: pages.map((page, at) => labels[at] !== '' && isShown(page)) };
}

const indexOr = (pages: readonly LayoutPage[], test: (page: LayoutPage) => boolean, fallback: number): number => {
  const at = pages.findIndex(test);
  return at < 0 ? fallback : at;
};

/** The page on which the front matter's count begins. */
function frontStartOf(pages: readonly LayoutPage[], { frontStart }: PdfFolioOptions): number {
  const tests: Record<PdfFolioOptions['frontStart'], (page: LayoutPage) => boolean> = {
    first: ({ section }) => section !== 'cover',
    title: ({ role }) => role === 'title',
    toc: ({ role }) => role === 'toc',
    frontmatter: ({ role, section }) =>
      section === 'front' && (role === 'toc' || role === 'opener' || role === 'dedication'),
  };
  return Object.hasOwn(tests, frontStart) ? indexOr(pages, tests[frontStart], 0) : 0;
}

/** The text of a running head, empty for none. */
export function runningText(
  kind: PdfRunningOptions['recto'],
  custom: unknown,
  m: Pick<Manifest, 'title' | 'author'>,
  page: Pick<LayoutPage, 'chapter' | 'partInfo' | 'sub'>,
  running: Partial<PdfRunningOptions> = {},
): string {
  switch (kind) {
    case 'title':
      return textOf(m.title);
    case 'author':
      return textOf(m.author);
    case 'chapter':
      return page.chapter;
    case 'part':
      return page.partInfo ? partRunning(page.partInfo, running.partForm) : page.chapter;
    case 'partChapter':
      return partChapterRunning(page.partInfo, page.chapter, running);
    case 'subheading':
      return page.sub || page.chapter;
    case 'custom':
      return textOf(custom);
    default:
      return '';
  }
}
