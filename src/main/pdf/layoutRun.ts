import PDFDocument from 'pdfkit';
import { normalizeCaptionStyle } from '../../shared/book/captions.ts';
import { bookLanguage } from '../../shared/book/languages.ts';
import {
  autoGutter,
  bindingFor,
  copyrightFontId,
  copyrightSize,
  estimatePages,
  mergePdfOptions,
  trimInches,
} from '../../shared/book/pdfOptions/index.ts';
import type { BookNotes, CaptionStyle, Manifest, PdfOptions } from '../../shared/book/types.ts';
import { numberOr } from '../../shared/book/values.ts';
import { assignFolios } from '../../shared/pdf/folios.ts';
import { optionsInEffect } from '../../shared/pdf/optionsInEffect.ts';
import type { IndexTerm } from '../../shared/pdf/types.ts';
import type { BookReferences } from '../../shared/references/bookReferences.ts';
import { LibraryError } from '../libraryError.ts';
import { embeddableFamily, registerFamily, shapeAhead } from './fonts/faces.ts';
import { type FontFamily, fontName } from './fonts/fonts.ts';
import type { LayoutOptions } from './layout/index.ts';
import { fixPageMarkers, pageMarkers } from './layout/pageMarkers.ts';
import type { LayoutPage, PageGeometry } from './pages.ts';
import { picturesOutOfReach } from './pictures/outOfReach.ts';
import { type BookLayout, type BookLayoutOptions, type IndexRequest, layoutBook } from './sections/assembly.ts';
import { Measurer, PT } from './text/index.ts';

export type BuildStage = 'layout' | 'relayout' | 'render';

export interface LayoutContext {
  /** The control number for the copyright page. */
  pcn?: string;
  coverPath?: string | null;
  /** Told how far the whole build is; may throw to stop it. */
  onProgress?: (fraction: number, stage: BuildStage) => void;
  indexTerms?: readonly IndexTerm[] | null;
  /** The book's folder; without it, every picture is missing. */
  imageDir?: string;
  /** Pictures that are left out, since they could not be drawn. */
  damaged?: ReadonlySet<string>;
  /** The writer's open comments; laid out in drafts only. */
  notes?: BookNotes | null;
  banner?: { text: string; url: string } | null;
  refs?: BookReferences | null;
}

/** The families that a book is set in. */
interface BookFonts {
  language: string;
  fam: FontFamily;
  /** The name of the text's own font, which cannot be used here; empty where nobody knows it. */
  missingFont?: string;
  dfam: FontFamily;
  /** Captions and the copyright page may have a family of their own. */
  cfam: FontFamily | undefined;
  kfam: FontFamily | undefined;
  caption: CaptionStyle;
  copyright: NonNullable<LayoutOptions['copyright']>;
}

/** A book laid out for print, with all that drawing it needs to know. */
export interface LayoutRun extends BookFonts {
  /** The options as used. */
  o: PdfOptions;
  W: number;
  H: number;
  /** The page without its inside margin. */
  base: Omit<PageGeometry, 'inside'>;
  M: Measurer;
  result: BookLayout;
  /** Inches. */
  gutterIn: number;
  insideIn: number;
  trim: { w: number; h: number };
  /** The writer's comments were laid out. */
  notesIncluded: boolean;
}

export interface LaidOutPages {
  pages: LayoutPage[];
  labels: string[];
  /** The lines of the contents. */
  toc: string[];
}

/** A book is laid out again until its gutter and its markers settle, at most so often. */
const MAX_PASSES = 6;
/** The last pass whose page count may still change the gutter. */
const GUTTER_PASSES = 3;
/** Where the progress of the first pass begins and ends, and where that of all later ones stays below. */
const PROGRESS = { start: 0.1, first: 0.6, last: 0.7 };

/** Lays a book out for print, again and again until everything that depends on its pages has settled. */
export async function runLayout(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  rawOpts: unknown,
  context: LayoutContext = {},
): Promise<LayoutRun> {
  const { pcn = '', coverPath, onProgress, indexTerms, imageDir, banner, refs } = context;
  const damaged = new Set([...(context.damaged ?? []), ...(await picturesOutOfReach(imageDir, texts))]);
  const o = optionsInEffect(rawOpts);
  const notes = commentsToPrint(o, context.notes);
  const fonts = bookFonts(m, o);
  const M = measurerFor(fonts);
  shapeAhead(fonts.fam.R, fonts.language, Object.values(texts));

  const base = pageBase(o);
  const insideIn = Math.max(0, numberOr(o.marginInside, 0));
  const isAuto = o.gutterMode === 'auto';
  const gutterFor = (pages: number) => autoGutter(pages, insideIn, bindingFor(o));

  const shared: BookLayoutOptions = {
    pcn,
    coverPath,
    imageDir,
    damaged,
    caption: fonts.caption,
    copyright: fonts.copyright,
    notes,
    banner,
    refs,
    index: indexRequest(o, indexTerms),
  };
  let gutterIn = isAuto
    ? gutterFor(estimatePages(o, wordsOf(texts), m.body.length))
    : Math.max(0, numberOr(o.gutter, 0));
  let markers: Map<string, string> | undefined;
  let start = PROGRESS.start;
  for (let pass = 1; ; pass++) {
    const stage = pass === 1 ? 'layout' : 'relayout';
    const from = start;
    const end = pass === 1 ? PROGRESS.first : (from + PROGRESS.last) / 2;
    onProgress?.(from, stage);
    const result = await layoutBook(
      M,
      m,
      texts,
      o,
      { ...base, inside: (insideIn + gutterIn) * PT },
      {
        ...shared,
        markers,
        onProgress: (fraction) => onProgress?.(from + fraction * (end - from), stage),
      },
    );
    start = end;

    const { pages } = result.L;
    const usedGutter = gutterIn;
    if (isAuto && pass <= GUTTER_PASSES) gutterIn = gutterFor(pages.length);
    let isSettled = gutterIn === usedGutter;
    if (refs?.byPage) {
      const before = markers;
      markers = pageMarkers(pages, refs);
      const isSame = before !== undefined && Array.from(markers).every(([id, marker]) => before.get(id) === marker);
      if (!isSame && pass === MAX_PASSES) fixPageMarkers(pages, refs, markers);
      isSettled &&= isSame;
    }
    if (!isSettled && pass < MAX_PASSES) continue;
    const { W, H } = base;
    return {
      ...fonts,
      o,
      W,
      H,
      base,
      M,
      result,
      gutterIn,
      insideIn,
      trim: trimInches(o),
      notesIncluded: Boolean(notes),
    };
  }
}

/** The page and its margins in points, but for the inside one, which the gutter widens. */
function pageBase(o: PdfOptions): LayoutRun['base'] {
  const { w, h } = trimInches(o);
  const margin = (inches: number) => numberOr(inches, 0) * PT;
  return {
    W: w * PT,
    H: h * PT,
    top: margin(o.marginTop),
    bottom: margin(o.marginBottom),
    outside: margin(o.marginOutside),
  };
}

/** The writer's comments, when the PDF is a draft that shows them. */
function commentsToPrint({ draft }: PdfOptions, notes: BookNotes | null | undefined): BookNotes | undefined {
  const isDraft = draft.mode !== 'none' || draft.marks;
  return isDraft && draft.notes && notes && Object.values(notes).some((list) => list.length > 0) ? notes : undefined;
}

/** The families of a book; one that cannot be found gives way to the body font. */
function bookFonts(m: Manifest, o: PdfOptions): BookFonts {
  const own = embeddableFamily(o.font);
  const fam = own ?? embeddableFamily('EBGaramond');
  if (!fam) throw new LibraryError('NO_FONT', 'No usable font was found for the PDF.');
  const display = o.displayFont ? embeddableFamily(o.displayFont) : undefined;

  const style = normalizeCaptionStyle(m.captionStyle);
  const hasOwnFont = style.font !== 'body' && style.font !== 'display';
  const cfam = hasOwnFont ? embeddableFamily(style.font) : undefined;
  const caption = hasOwnFont && !cfam ? { ...style, font: 'body' } : style;

  const copyrightFont = copyrightFontId(o);
  const displayFont = display ? o.displayFont : o.font;
  const kfam = copyrightFont !== o.font && copyrightFont !== displayFont ? embeddableFamily(copyrightFont) : undefined;
  const isDisplay = copyrightFont !== o.font && copyrightFont === displayFont;
  const face = kfam ? 'K' : isDisplay ? 'D' : '';
  return {
    language: bookLanguage(m),
    fam,
    ...(!own && { missingFont: fontName(o.font) }),
    dfam: display ?? fam,
    cfam,
    kfam,
    caption,
    copyright: { face, size: copyrightSize(o) },
  };
}

/** Makes a book's families known to a document of the PDF writer, the measuring one and the printed one alike. */
export function registerBookFonts(doc: PDFKit.PDFDocument, fonts: BookFonts): void {
  const { language, fam, dfam, cfam, kfam } = fonts;
  registerFamily(doc, fam, '', language);
  registerFamily(doc, dfam, 'D', language);
  if (cfam) registerFamily(doc, cfam, 'C', language);
  if (kfam) registerFamily(doc, kfam, 'K', language);
}

function measurerFor(fonts: BookFonts): Measurer {
  const doc = new PDFDocument({ autoFirstPage: false, font: '' });
  registerBookFonts(doc, fonts);
  return new Measurer(doc, fonts.language);
}

/** The index that the book asks for, when there are terms for one. */
function indexRequest({ index }: PdfOptions, terms: readonly IndexTerm[] | null | undefined): IndexRequest | null {
  if (!index.enabled || !terms?.length) return null;
  return { terms, categories: index.categories, crossRefs: index.crossRefs !== false };
}

/** Counted without a list of them, which takes much longer to make. */
function wordsOf(texts: Readonly<Record<string, string>>): number {
  let words = 0;
  for (const text of Object.values(texts)) {
    let isInWord = false;
    for (let at = 0; at < text.length; at++) {
      const isSpace = text.charCodeAt(at) <= 0x20;
      if (!isSpace && !isInWord) words++;
      isInWord = !isSpace;
    }
  }
  return words;
}

/** The same options without an index. */
export const withoutIndex = (rawOpts: unknown): object => {
  const o = mergePdfOptions(rawOpts);
  return { ...o, index: { ...o.index, enabled: false } };
};

/** A book laid out without its index, for finding index terms in it. */
export async function layoutPages(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  rawOpts: unknown,
  context: LayoutContext = {},
): Promise<LaidOutPages> {
  const { o, result } = await runLayout(m, texts, withoutIndex(rawOpts), context);
  const { pages } = result.L;
  return { pages, labels: assignFolios(pages, o).labels, toc: result.tocEntries.map(({ text }) => text) };
}
