import { autoGutter, bindingFor, DEFAULT_PDF, toRoman, trimInches } from '../../../shared/book/pdfOptions/index.ts';
import type { PdfOptions, RunningContent } from '../../../shared/book/types.ts';
import { numberOr, positiveOr, textOf } from '../../../shared/book/values.ts';
import { isContinuous, showsFolio } from '../../../shared/pdf/folios.ts';
import { type MarginText, marginBaseline, type PageFurniture, pageFurniture } from '../../../shared/pdf/furniture.ts';
import type { PageHeadings, PageKind } from '../../../shared/pdf/types.ts';
import type { PreviewBook } from '../options.ts';

export type MockKind = 'verso' | 'recto' | 'front-text' | 'opener' | 'front' | 'title';
export type Highlight = 'folio' | 'running' | 'draft';

/** A small page to be drawn: its number in its sequence, and the words under it. */
export interface MockRequest {
  kind: MockKind;
  n: number;
  label: string;
}

const PAGES: Record<MockKind, PageKind> = {
  verso: { role: 'text', section: 'body' },
  recto: { role: 'text', section: 'body' },
  'front-text': { role: 'text', section: 'front' },
  opener: { role: 'opener', section: 'body' },
  front: { role: 'toc', section: 'front' },
  title: { role: 'title', section: 'front' },
};

export const SAMPLE_CHAPTER = 'The Lamps at Low Tide';
const SAMPLE_PART = { label: 'Part One', title: '' };
const SAMPLE_SUBHEADING = 'Tuesday, March 5';

export const isRectoKind = (kind: MockKind): boolean => !['verso', 'front-text'].includes(kind);

/** The number that a page of its sequence would have; empty for none. */
function sampleFolio({ folio }: PdfOptions, { kind, n }: Pick<MockRequest, 'kind' | 'n'>): string {
  const page = PAGES[kind];
  if (!showsFolio(page, folio)) return '';
  if (page.section === 'front') {
    if (isContinuous(folio)) return String(n);
    return folio.frontStyle === 'none' ? '' : toRoman(n, folio.frontStyle === 'Roman');
  }
  return String(isContinuous(folio) ? 8 + n : (positiveOr(folio.bodyStartAt, 1) || 1) - 1 + n);
}

/** What a running head would name on a page: the book's own words, or made-up ones where it has none yet. */
function headingsFor(content: RunningContent, { running }: PreviewBook): PageHeadings {
  const chapter = (content === 'partChapter' ? running?.partChapter : running?.chapter) || SAMPLE_CHAPTER;
  return { chapter, partInfo: running ? running.part : SAMPLE_PART, sub: SAMPLE_SUBHEADING };
}

/** Page number and running head of a small page, by the rules that the print follows. */
export function mockFurniture(
  o: PdfOptions,
  book: PreviewBook,
  request: Pick<MockRequest, 'kind' | 'n'>,
): PageFurniture {
  const isRecto = isRectoKind(request.kind);
  const content = isRecto ? o.running.recto : o.running.verso;
  const details = { title: book.title || 'Book Title', author: book.authorLine || 'Author Name' };
  const page = { ...PAGES[request.kind], ...headingsFor(content, book) };
  return pageFurniture(o, details, page, isRecto, sampleFolio(o, request));
}

/** The running head that a page of text would have. */
export const runningHeadSample = (o: PdfOptions, recto: boolean, book: PreviewBook): string =>
  mockFurniture(o, book, { kind: recto ? 'recto' : 'verso', n: 2 }).head?.text ?? '';

/** Where things lie on a small page, as parts of its width and height. */
export interface MockGeometry {
  /** Height by width. */
  proportion: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
  /** The text's size and line pitch by the page's width. */
  size: number;
  pitch: number;
  /** Where a chapter begins. */
  sink: number;
  baseline: (edge: MarginText['edge']) => number;
}

export function mockGeometry(o: PdfOptions, isRecto: boolean): MockGeometry {
  const { w, h } = trimInches(o);
  const binding = bindingFor(o);
  const inside = numberOr(o.marginInside, 0);
  const automatic = binding === 'perfect' ? 0.25 : autoGutter(0, inside, binding);
  const spine = inside + (o.gutterMode === 'auto' ? automatic : Math.max(0, numberOr(o.gutter, 0)));
  const outside = numberOr(o.marginOutside, 0);
  const top = numberOr(o.marginTop, 0);
  const bottom = numberOr(o.marginBottom, 0);
  const size = positiveOr(o.fontSize, DEFAULT_PDF.fontSize) / 72;
  return {
    proportion: h / w,
    left: (isRecto ? spine : outside) / w,
    right: (isRecto ? outside : spine) / w,
    top: top / h,
    bottom: bottom / h,
    size: size / w,
    pitch: (size * positiveOr(o.leading, DEFAULT_PDF.leading)) / w,
    sink: (top + numberOr(o.chapterSink, DEFAULT_PDF.chapterSink) * Math.max(0, h - top - bottom)) / h,
    baseline: (edge) => marginBaseline(edge, { H: h, top, bottom }) / h,
  };
}

const FOLIO_PLACES: Record<string, string> = {
  'top centre': 'top center',
  'bottom centre': 'bottom center',
  'top outside': 'top outside corner',
  'bottom outside': 'bottom outside corner',
};

/** In words, what the highlighted setting does on a page. */
export function describeMock(
  o: PdfOptions,
  { kind }: Pick<MockRequest, 'kind'>,
  { number, head }: PageFurniture,
  highlight: Highlight,
): string {
  if (highlight === 'running') {
    if (!head) return 'No running head';
    return `“${head.text}”${head.side === 'centre' ? '' : ' · beside the page number'}`;
  }
  if (highlight === 'draft') return describeDraft(o, kind);
  if (o.folio.position === 'none') return 'No page numbers';
  if (kind === 'title') return 'Never numbered';
  if (!number) return kind === 'opener' ? 'No number — hidden on chapter openings' : 'No number';
  const isMoved = textOf(o.folio.position).startsWith('top') && number.edge === 'bottom';
  const side = number.side === 'centre' ? 'centre' : 'outside';
  return `“${number.text}” · ${isMoved ? 'bottom center (moved down on openings)' : FOLIO_PLACES[`${number.edge} ${side}`]}`;
}

export const draftText = ({ draft }: PdfOptions): string => textOf(draft.text).trim() || 'DRAFT';

function describeDraft(o: PdfOptions, kind: MockKind): string {
  const { mode, marks } = o.draft;
  const places = {
    none: '',
    diagonal: 'diagonal watermark',
    top: `“${draftText(o)}” in the top margin`,
    bottom: `“${draftText(o)}” in the bottom margin`,
  };
  const said = [places[mode] ?? '', kind === 'title' && marks ? 'DRAFT and date' : ''].filter(Boolean);
  return said.join(' + ') || 'No draft marking';
}
