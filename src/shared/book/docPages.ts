/** The page sizes of word-processor exports, in inches, with one margin on all four sides. */
export interface DocPage {
  readonly id: string;
  readonly label: string;
  readonly w: number;
  readonly h: number;
  readonly margin: number;
}

const mm = (length: number): number => length / 25.4;

const US_LETTER: DocPage = { id: 'letter', label: 'US Letter (8.5 × 11 in)', w: 8.5, h: 11, margin: 1 };

export const DOC_PAGE_SIZES: readonly DocPage[] = [
  US_LETTER,
  { id: 'a4', label: 'A4 (210 × 297 mm)', w: mm(210), h: mm(297), margin: 1 },
  { id: 'legal', label: 'US Legal (8.5 × 14 in)', w: 8.5, h: 14, margin: 1 },
  { id: 'executive', label: 'Executive (7.25 × 10.5 in)', w: 7.25, h: 10.5, margin: 1 },
  { id: 'b5', label: 'B5 (176 × 250 mm)', w: mm(176), h: mm(250), margin: 0.875 },
  { id: 'a5', label: 'A5 (148 × 210 mm)', w: mm(148), h: mm(210), margin: 0.75 },
  { id: '6x9', label: 'Book: 6 × 9 in', w: 6, h: 9, margin: 0.75 },
  { id: '5.5x8.5', label: 'Book: 5.5 × 8.5 in', w: 5.5, h: 8.5, margin: 0.75 },
  { id: '5x8', label: 'Book: 5 × 8 in', w: 5, h: 8, margin: 0.75 },
];

export const docPage = (id?: unknown): DocPage => DOC_PAGE_SIZES.find((page) => page.id === id) ?? US_LETTER;

/** The width between the side margins, to a thousandth of an inch. */
export const docTextWidth = ({ w, margin }: DocPage = US_LETTER): number => Math.round((w - 2 * margin) * 1000) / 1000;

/** Inches in twentieths of a point, the unit of Word's page measurements. */
export const twips = (inches: number): number => Math.round(inches * 1440);
