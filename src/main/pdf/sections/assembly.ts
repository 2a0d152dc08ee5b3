import { setImmediate as nextTurn } from 'node:timers/promises';
import { hasCopyrightInfo } from '../../../shared/book/copyright.ts';
import { bookLanguage } from '../../../shared/book/languages.ts';
import { computeLabels } from '../../../shared/book/structure/index.ts';
import type { BookNotes, CaptionStyle, Manifest, PdfOptions } from '../../../shared/book/types.ts';
import { assignFolios } from '../../../shared/pdf/folios.ts';
import type { IndexTerm } from '../../../shared/pdf/types.ts';
import type { BookReferences } from '../../../shared/references/bookReferences.ts';
import { Layout, type LayoutOptions } from '../layout/index.ts';
import type { LayoutPage, PageGeometry } from '../pages.ts';
import { hyphenatorFor, type Measurer } from '../text/index.ts';
import { buildIndex } from './indexRefs.ts';
import { type BackSection, type ChapterSection, type FrontSection, type PrintSection, sections } from './sections.ts';

/** One line of the contents. */
export interface ContentsEntry {
  /** The section that the line points to; `INDEX_ID` for the index. */
  id: string;
  text: string;
  /** 1 for a chapter inside a part. */
  level: 0 | 1;
  part?: true;
}

/** A page reserved for the contents, with its first free line slot. */
export interface ContentsSlot {
  page: LayoutPage;
  startLine: number;
}

/** A book laid out once. */
export interface BookLayout {
  L: Layout;
  tocEntries: ContentsEntry[];
  tocPages: ContentsSlot[];
  /** The first page of each section, by its id. */
  startPage: Map<string, number>;
  /** How many entries the index has. */
  indexCount: number;
}

export interface IndexRequest {
  terms: readonly IndexTerm[];
  categories: Readonly<Record<string, boolean>>;
  crossRefs: boolean;
}

export interface BookLayoutOptions {
  pcn?: string;
  coverPath?: string | null | undefined;
  /** Told the part of this pass that is done; may throw to stop it. */
  onProgress?: ((fraction: number) => void) | undefined;
  index?: IndexRequest | null | undefined;
  imageDir?: string | undefined;
  damaged?: ReadonlySet<string> | undefined;
  caption?: CaptionStyle | undefined;
  copyright?: LayoutOptions['copyright'];
  notes?: BookNotes | undefined;
  banner?: { text: string; url: string } | null | undefined;
  refs?: BookReferences | null | undefined;
  /** The markers of notes that are numbered again on each page, from the pass before. */
  markers?: ReadonlyMap<string, string> | undefined;
}

export const INDEX_ID = '__index';

/** Lays the whole book out once. */
export async function layoutBook(
  M: Measurer,
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  o: PdfOptions,
  geom: PageGeometry,
  options: BookLayoutOptions,
): Promise<BookLayout> {
  const { pcn = '', coverPath, onProgress, index, notes, banner, refs, markers } = options;
  const markerOf = markers && ((id: string) => markers.get(id));
  const L = new Layout({ ...options, M, o, geom, markerOf, hyphenator: hyphenatorFor(bookLanguage(m)) });
  L.banner = banner ? { text: banner.text, url: banner.url } : undefined;

  const list = sections(m, texts, o, computeLabels(m, m), notes, refs, markerOf);
  const layout: BookLayout = {
    L,
    tocEntries: contentsEntries(list, o, Boolean(index)),
    tocPages: [],
    startPage: new Map(),
    indexCount: 0,
  };
  openingPages(L, m, o, pcn, Boolean(coverPath));

  // The first chapter of the main text and one after a part page open on the right.
  let opensRight = true;
  let done = 0;
  for (const section of list) {
    switch (section.kind) {
      case 'dedication':
        L.ctx = { section: 'front', chapter: '', part: '' };
        L.dedication(section);
        break;
      case 'toc':
        layout.tocPages = reserveContents(L, layout.tocEntries.length);
        break;
      case 'notes':
      case 'sources':
        if (section.kind === 'notes') L.notesSection(section);
        else L.sourcesSection(section);
        layout.startPage.set(section.id, L.pages.indexOf(L.flowOpener!));
        break;
      case 'part': {
        const { label, title, heading } = section;
        L.ctx = { section: 'body', chapter: '', part: heading, partInfo: { label, title } };
        L.partPage(label, title);
        layout.startPage.set(section.id, L.pages.length - 1);
        opensRight = true;
        break;
      }
      default:
        textSection(L, section, layout, section.kind === 'front' || (section.kind === 'chapter' && opensRight));
        if (section.kind === 'chapter') opensRight = false;
        done += 1;
        onProgress?.(done / list.length);
        await nextTurn();
    }
  }
  L.flushNotes();
  L.dropEmptyPage();

  if (index) printIndex(layout, index, o);
  if (L.banner && !L.bannerPlaced) {
    L.ctx = { section: 'back', chapter: '', part: '' };
    L.newPage('colophon');
    L.placeBanner(L.g.top + 0.4 * L.bh);
  }
  L.finishFootnotes();
  return layout;
}

/** Puts the index after everything else: no page that it points to moves. */
function printIndex(layout: BookLayout, { terms, ...choices }: IndexRequest, o: PdfOptions): void {
  const { L, startPage } = layout;
  const { groups, count } = buildIndex(terms, L.pages, assignFolios(L.pages, o).labels, choices);
  layout.indexCount = count;
  if (count === 0) return;
  L.indexSection(groups);
  startPage.set(
    INDEX_ID,
    L.pages.findIndex(({ isIndex }) => isIndex),
  );
}

/** The pages before the first section. */
function openingPages(L: Layout, m: Manifest, o: PdfOptions, pcn: string, hasCover: boolean): void {
  if (o.includeCover && hasCover) {
    L.ctx = { ...L.ctx, section: 'cover' };
    L._push('cover');
    L._push('blank');
  }
  L.ctx = { ...L.ctx, section: 'front' };
  const draftMarks = Boolean(o.draft.marks);
  if (o.halfTitle) L.halfTitle(m);
  if (o.titlePage) L.titlePage(m, draftMarks);
  if (hasCopyrightInfo(m) || draftMarks) L.copyrightPage(m, pcn, draftMarks);
}

/** What the contents list, in the order of the book. Page numbers are known only after the layout. */
function contentsEntries(list: readonly PrintSection[], o: PdfOptions, withIndex: boolean): ContentsEntry[] {
  const entries = list.flatMap((section): ContentsEntry[] => {
    const { id, title } = { id: '', title: '', ...section };
    const matter = (isListed: boolean): ContentsEntry[] => (isListed && title ? [{ id, text: title, level: 0 }] : []);
    switch (section.kind) {
      case 'front':
        return matter(section.toc ?? o.tocFront);
      case 'part':
        return [{ id, text: section.heading, level: 0, part: true }];
      case 'chapter':
        return section.heading ? [{ id, text: section.heading, level: section.part === undefined ? 0 : 1 }] : [];
      case 'back':
        return matter(section.toc ?? o.tocBack);
      case 'notes':
      case 'sources':
        return matter(o.tocBack);
      default:
        return [];
    }
  });
  return withIndex && o.tocBack ? [...entries, { id: INDEX_ID, text: 'Index', level: 0 }] : entries;
}

/** Leaves as many pages for the contents as their lines take. */
function reserveContents(L: Layout, entries: number): ContentsSlot[] {
  L.ctx = { section: 'front', chapter: 'Contents', part: '' };
  L.opener({ role: 'toc', title: 'Contents', recto: true });
  const slots = [{ page: L.page, startLine: L.line }];
  const further = Math.ceil((entries - (L.lpp - L.line)) / L.lpp);
  for (let made = 0; made < further; made++) slots.push({ page: L._push('toc'), startLine: 0 });
  return slots;
}

/** A chapter, or a section of the front or back matter, with its opener. */
function textSection(
  L: Layout,
  section: FrontSection | ChapterSection | BackSection,
  { startPage }: BookLayout,
  recto: boolean,
): void {
  const { title } = section;
  const isChapter = section.kind === 'chapter';
  const label = isChapter ? section.label : '';
  const { part = '', partInfo } = isChapter ? section : {};
  const place = isChapter ? 'body' : section.kind === 'back' ? 'back' : 'front';
  L.ctx = { section: place, chapter: title || label, part, partInfo };
  L.opener({ label, title, recto: recto || L.o.chapterStart === 'recto' });
  startPage.set(section.id, L.pages.length - 1);
  L.chapterBody(section.blocks);
}
