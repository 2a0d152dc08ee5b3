import type { CaptionStyle, ContributorEntry, IsbnEntry, ReferenceSettings, Statement } from '../types.ts';

/** What the Book details dialog edits. A statement shows its standard wording while the record holds none. */
export interface BookDetailsForm {
  title: string;
  subtitle: string;
  author: string;
  publisher: string;
  series: string;
  seriesNumber: string;
  language: string;
  chapterNumberStyle: string;
  partNumberStyle: string;
  copyrightShowTitle: boolean;
  copyrightShowSubtitle: boolean;
  copyrightShowEdition: boolean;
  copyrightShowLine: boolean;
  copyrightHolder: string;
  copyrightHolderCustom: string;
  copyrightYear: string;
  rightsStatement: Statement;
  fictionStatement: Statement;
  edition: string;
  lccn: string;
  contributors: ContributorEntry[];
  isbns: IsbnEntry[];
  copyrightMisc: string;
  marrowleafStatement: boolean;
  pcnEnabled: boolean;
  pcnMode: string;
  pcnLast: string;
  pcnPrefix: string;
  pcnNext: number;
  pcnPad: number;
  pcnFixed: string;
  pcnReuse: boolean;
  captionStyle: CaptionStyle;
  references: ReferenceSettings;
}

/** The fields of the form whose parts are details of their own. */
type Nested = CaptionStyle | ReferenceSettings | Statement;

/** A detail of a book. A key with a point names one part of a field of the form. */
export type DetailKey = {
  [Field in keyof BookDetailsForm]: BookDetailsForm[Field] extends Nested
    ? `${Field}.${keyof BookDetailsForm[Field] & string}`
    : Field;
}[keyof BookDetailsForm];
type ReferenceKey = Extract<DetailKey, `references.${string}`>;

/** The tab of the Book details dialog that edits a detail. */
export type DetailTab = 'details' | 'copyright' | 'pictures' | 'references';

export interface DetailField {
  readonly key: DetailKey;
  readonly label: string;
  readonly tab: DetailTab;
}

const OWN_FIELDS: Record<Exclude<DetailKey, ReferenceKey>, Omit<DetailField, 'key'>> = {
  title: { label: 'Title', tab: 'details' },
  subtitle: { label: 'Subtitle', tab: 'details' },
  author: { label: 'Author name', tab: 'details' },
  publisher: { label: 'Publisher', tab: 'details' },
  series: { label: 'Series', tab: 'details' },
  seriesNumber: { label: 'Number in the series', tab: 'details' },
  language: { label: 'Language', tab: 'details' },
  chapterNumberStyle: { label: 'Chapter numbering', tab: 'details' },
  partNumberStyle: { label: 'Part numbering', tab: 'details' },
  copyrightShowTitle: { label: 'Show the book title', tab: 'copyright' },
  copyrightShowSubtitle: { label: 'Show the subtitle', tab: 'copyright' },
  copyrightShowLine: { label: 'Show the copyright line', tab: 'copyright' },
  copyrightHolder: { label: 'Copyright holder', tab: 'copyright' },
  copyrightYear: { label: 'Copyright year', tab: 'copyright' },
  copyrightHolderCustom: { label: 'Copyright holder name', tab: 'copyright' },
  'rightsStatement.enabled': { label: 'Rights statement (on/off)', tab: 'copyright' },
  'rightsStatement.text': { label: 'Rights statement text', tab: 'copyright' },
  edition: { label: 'Edition', tab: 'copyright' },
  lccn: { label: 'LCCN', tab: 'copyright' },
  copyrightShowEdition: { label: 'Show the edition', tab: 'copyright' },
  contributors: { label: 'Co-authors and contributors', tab: 'copyright' },
  isbns: { label: 'ISBNs', tab: 'copyright' },
  'fictionStatement.enabled': { label: '“Work of fiction” statement (on/off)', tab: 'copyright' },
  'fictionStatement.text': { label: '“Work of fiction” statement text', tab: 'copyright' },
  copyrightMisc: { label: 'Additional copyright-page text', tab: 'copyright' },
  marrowleafStatement: { label: 'Marrowleaf line', tab: 'copyright' },
  pcnEnabled: { label: 'Publisher Control Number (on/off)', tab: 'copyright' },
  pcnMode: { label: 'Control number format', tab: 'copyright' },
  pcnLast: { label: 'Last issued control number', tab: 'copyright' },
  pcnPrefix: { label: 'Control number prefix', tab: 'copyright' },
  pcnNext: { label: 'Next control number', tab: 'copyright' },
  pcnPad: { label: 'Minimum digits', tab: 'copyright' },
  pcnFixed: { label: 'Control number', tab: 'copyright' },
  pcnReuse: { label: 'Keep the same control number', tab: 'copyright' },
  'captionStyle.font': { label: 'Caption font', tab: 'pictures' },
  'captionStyle.size': { label: 'Caption size', tab: 'pictures' },
  'captionStyle.style': { label: 'Caption style', tab: 'pictures' },
  'captionStyle.align': { label: 'Caption alignment', tab: 'pictures' },
};

const REFERENCE_LABELS: Record<keyof ReferenceSettings, string> = {
  format: 'Reference format',
  citations: 'Use citations',
  citationPlacement: 'Where citation notes go',
  citationNumbering: 'Citation numbering',
  citationList: 'List of sources',
  citationListTitle: 'Title of the list of sources',
  notes: 'Use notes',
  notePlacement: 'Where notes go',
  noteNumbering: 'Note numbering',
  noteMarkers: 'Note markers',
  notesTitle: 'Title of the Notes section',
  place: 'Place of the Notes section and the list of sources',
  after: 'Back-matter section they follow',
};

/** Every detail that the Book details dialog edits. Whatever goes through the details does so in this order. */
export const FIELDS: readonly DetailField[] = [
  ...Object.entries(OWN_FIELDS).map(([key, field]): DetailField => ({ key: key as DetailKey, ...field })),
  ...Object.entries(REFERENCE_LABELS).map(
    ([key, label]): DetailField => ({ key: `references.${key}` as ReferenceKey, label, tab: 'references' }),
  ),
];

export const KEYS: readonly DetailKey[] = FIELDS.map(({ key }) => key);

/** The saved value of every detail, by its key. */
export type FlatDetails = Record<DetailKey, unknown>;
