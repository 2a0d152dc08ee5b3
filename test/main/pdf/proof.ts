import { tmpdir } from 'node:os';
import { resolve } from 'node:path';
import PDFDocument from 'pdfkit';
import { normalizeManifest } from '../../../src/main/library/record/normalizeManifest.ts';
import { openFace, registerFace } from '../../../src/main/pdf/fonts/faces.ts';
import { Layout, type LayoutOptions } from '../../../src/main/pdf/layout/index.ts';
import type { PageGeometry } from '../../../src/main/pdf/pages.ts';
import { Measurer } from '../../../src/main/pdf/text/index.ts';
import { mergePdfOptions } from '../../../src/shared/book/pdfOptions/index.ts';
import { referencePlan } from '../../../src/shared/book/references/settings.ts';
import type { Block, Manifest, Run } from '../../../src/shared/book/types.ts';
import type { BookReferences, ReferenceNote } from '../../../src/shared/references/bookReferences.ts';

const FACES = {
  R: '400Regular/EBGaramond_400Regular',
  I: '400Regular_Italic/EBGaramond_400Regular_Italic',
  B: '700Bold/EBGaramond_700Bold',
  BI: '700Bold_Italic/EBGaramond_700Bold_Italic',
};

/** Makes EB Garamond every family of a document. */
function registerBook(doc: PDFKit.PDFDocument): void {
  for (const prefix of ['', 'D', 'C', 'K']) {
    for (const [key, file] of Object.entries(FACES)) {
      const face = openFace(resolve(`node_modules/@expo-google-fonts/eb-garamond/${file}.ttf`));
      registerFace(doc, prefix + key, face);
    }
  }
}

/** A measurer over a document without pages. */
export function measurer(language?: string): Measurer {
  const doc = new PDFDocument({ autoFirstPage: false });
  registerBook(doc);
  return new Measurer(doc, language);
}

/** A page of 5.5 by 8.5 inches with the default margins and a gutter of a quarter inch. */
export const GEOMETRY: PageGeometry = { W: 396, H: 612, top: 54, bottom: 54, outside: 43.2, inside: 54 };

const M = measurer();

/** A layout on pages of 31 lines. `pdf` holds options of the book. */
export const layout = ({ pdf = {}, ...options }: Partial<LayoutOptions> & { pdf?: object } = {}): Layout =>
  new Layout({ M, o: mergePdfOptions(pdf), geom: GEOMETRY, ...options });

/** The runs of a paragraph of exactly n lines, each with the same text. */
export const linesOf = (n: number, text = 'line'): Run[] =>
  Array.from({ length: n }, (_, at): Run[] => (at === 0 ? [{ text }] : [{ br: true }, { text }])).flat();

export const paragraph = (runs: Run[] | string, more: Partial<Block> = {}): Block =>
  ({ type: 'p', quote: false, runs: typeof runs === 'string' ? [{ text: runs }] : runs, ...more }) as Block;
export const heading = (text: string, level = 2): Block => ({ type: 'h', level, quote: false, runs: [{ text }] });
export const breakBlock = (type: 'hr' | 'pagebreak' | 'blank'): Block => ({ type, quote: false, runs: [] });

/** How many lines of body text each page holds. */
export const linesByPage = (L: Layout): number[] => L.pages.map(({ text }) => text.split('\n').length - 1);
/** The line slots at which texts stand on a page. */
export const slotsOf = (L: Layout, page: number, text?: string): number[] => {
  const ops = L.pages[page]!.ops.filter((op) => op.t === 'text' && (text === undefined || op.text === text));
  return [...new Set(ops.map(({ y }) => Math.round((y - L.baseline(0)) / L.lh)))];
};

/** A note by its number of lines, or with more of its record. */
export type NoteInput = number | ({ lines: number } & Partial<ReferenceNote>);

/** References with these notes; the chapters come through as they are. */
export function references(notes: Record<string, NoteInput>, more: Partial<BookReferences> = {}): BookReferences {
  const record = ([id, input]: [string, NoteInput], at: number): [string, ReferenceNote] => {
    const { lines, ...own } = typeof input === 'number' ? { lines: input } : input;
    const note: ReferenceNote = {
      id,
      chapterId: '',
      series: 'notes',
      placement: 'bottom',
      numbering: 'book',
      markers: 'numbers',
      n: at + 1,
      marker: String(at + 1),
      cite: false,
      paras: lines > 0 ? [linesOf(lines, 'note')] : [],
      ...own,
    };
    return [id, note];
  };
  return {
    plan: referencePlan({}),
    notes: new Map(Object.entries(notes).map(record)),
    back: null,
    list: null,
    byPage: false,
    missing: [],
    outcomes: new Map(),
    apply: (_, blocks) => blocks,
    ...more,
  };
}

/** A book's record, complete from what a test cares for. */
export const manifest = (raw: object): Manifest => normalizeManifest(raw, tmpdir());
