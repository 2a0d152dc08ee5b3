import type { Binding, Choice, PdfOptions, PdfOutput, PdfRunningOptions, RunningContent } from '../types.ts';

/** The tables that the settings offer; their order is the order on the screen. */

/** Page sizes in inches. */
export const TRIM_SIZES: readonly (Choice<string> & { readonly w: number | null; readonly h: number | null })[] = [
  { id: '5x8', label: '5 × 8 in', w: 5, h: 8 },
  { id: '5.06x7.81', label: '5.06 × 7.81 in', w: 5.06, h: 7.81 },
  { id: '5.25x8', label: '5.25 × 8 in', w: 5.25, h: 8 },
  { id: '5.5x8.5', label: '5.5 × 8.5 in (most common)', w: 5.5, h: 8.5 },
  { id: '6x9', label: '6 × 9 in', w: 6, h: 9 },
  { id: '4.25x6.87', label: '4.25 × 6.87 in (mass market)', w: 4.25, h: 6.87 },
  { id: '4.37x7', label: '4.37 × 7 in (pocket)', w: 4.37, h: 7 },
  { id: 'bformat', label: 'B-format 129 × 198 mm', w: 5.079, h: 7.795 },
  { id: 'a5', label: 'A5 148 × 210 mm', w: 5.827, h: 8.268 },
  { id: 'royal', label: 'Royal 156 × 234 mm', w: 6.142, h: 9.213 },
  { id: '8.5x11', label: '8.5 × 11 in (US Letter)', w: 8.5, h: 11 },
  { id: 'custom', label: 'Custom size…', w: null, h: null },
];

/** The fonts offered. Those that are not bundled must be installed on the computer. */
export const PDF_FONTS: readonly (Choice<string> & { readonly bundled: boolean })[] = [
  { id: 'EBGaramond', label: 'EB Garamond', bundled: true },
  { id: 'CrimsonPro', label: 'Crimson Pro', bundled: true },
  { id: 'LibreBaskerville', label: 'Libre Baskerville', bundled: true },
  { id: 'Literata', label: 'Literata', bundled: true },
  { id: 'sys:Garamond', label: 'Garamond (Windows/Office)', bundled: false },
  { id: 'sys:Georgia', label: 'Georgia (Windows)', bundled: false },
  { id: 'sys:Palatino', label: 'Palatino Linotype (Windows)', bundled: false },
  { id: 'sys:BookAntiqua', label: 'Book Antiqua (Windows/Office)', bundled: false },
  { id: 'sys:Cambria', label: 'Cambria (Windows)', bundled: false },
  { id: 'sys:Times', label: 'Times New Roman (Windows)', bundled: false },
];

export const BINDINGS: readonly Choice<Binding>[] = [
  { id: 'perfect', label: 'Perfect bound (glued spine)' },
  { id: 'spiral', label: 'Spiral, coil or wire-o' },
  { id: 'ring', label: '3-ring binder (3-hole punched)' },
];

/** The trims that can be bound in another way than perfect. */
export const BINDING_TRIMS: readonly string[] = ['8.5x11'];

/** Margins that suit 8.5 x 11 in pages; the gutter comes on top of the inside one. */
export const LETTER_MARGINS = {
  marginTop: 1,
  marginBottom: 1,
  marginOutside: 0.75,
  marginInside: 0.5,
} as const satisfies Partial<PdfOptions>;

export const RUNNING_CONTENT: readonly Choice<RunningContent>[] = [
  { id: 'none', label: 'Nothing' },
  { id: 'title', label: 'Book title' },
  { id: 'author', label: 'Author name' },
  { id: 'chapter', label: 'Chapter title' },
  { id: 'part', label: 'Part' },
  { id: 'partChapter', label: 'Part, chapter title' },
  { id: 'subheading', label: 'Current subheading (e.g. diary date)' },
  { id: 'custom', label: 'Custom text' },
];

export const PART_FORMS: readonly Choice<PdfRunningOptions['partForm']>[] = [
  { id: 'heading', label: 'Number and title' },
  { id: 'title', label: 'Title only' },
  { id: 'number', label: 'Number only' },
];

export const PART_JOINS: readonly (Choice<PdfRunningOptions['partJoin']> & { readonly separator: string })[] = [
  { id: 'comma', separator: ', ', label: 'Comma' },
  { id: 'dot', separator: ' · ', label: 'Middle dot' },
  { id: 'dash', separator: ' — ', label: 'Dash' },
];

export const PDF_OUTPUTS: readonly (Choice<PdfOutput> & { readonly desc: string })[] = [
  {
    id: 'standard',
    label: 'Standard PDF',
    desc: 'For proofs, beta readers and reading on screen. Pictures keep their colors, and draft marks and notes are available.',
  },
  {
    id: 'x1a',
    label: 'PDF/X-1a:2001 (print-ready)',
    desc: 'What IngramSpark asks for, and KDP accepts. Pictures are printed in black and white, text in pure black ink, with no transparency, and the trim size and printing conditions are recorded in the file.',
  },
  {
    id: 'x3',
    label: 'PDF/X-3:2002 (print-ready, color)',
    desc: 'Print-ready with color pictures: they keep a color profile and the printer converts them. IngramSpark lists it, but PDF/X-1a is the safer choice.',
  },
  {
    id: 'pdfa',
    label: 'PDF/A-2b (archival)',
    desc: 'For long-term archiving, for example for a library or your own records. Not meant for printers.',
  },
];

/** What a PDF/X records about the press it is meant for. */
export const PRINT_CONDITIONS: readonly (Choice<PdfOptions['printCondition']> & {
  readonly identifier: string;
  readonly info: string;
})[] = [
  { id: 'us', label: 'North America (SWOP)', identifier: 'CGATS TR 001', info: 'U.S. Web Coated (SWOP) v2' },
  { id: 'eu', label: 'Europe (FOGRA39)', identifier: 'FOGRA39', info: 'Coated FOGRA39 (ISO 12647-2:2004)' },
];
