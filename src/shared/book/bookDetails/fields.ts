import type { ReferenceSettings } from '../types.ts';

type ReferenceKey = `references.${keyof ReferenceSettings}`;

/** A detail of a book. A key with a point names one part of a field of the form. */
export type DetailKey = (typeof OWN_FIELDS)[number]['key'] | ReferenceKey;

/** The tab of the Book details dialog that edits a detail. */
export type DetailTab = 'details' | 'copyright' | 'pictures' | 'references';

export interface DetailField {
  readonly key: DetailKey;
  readonly label: string;
  readonly tab: DetailTab;
}

const OWN_FIELDS = [
  { key: 'title', label: 'Title', tab: 'details' },
  { key: 'subtitle', label: 'Subtitle', tab: 'details' },
  { key: 'author', label: 'Author name', tab: 'details' },
  { key: 'publisher', label: 'Publisher', tab: 'details' },
  { key: 'series', label: 'Series', tab: 'details' },
  { key: 'seriesNumber', label: 'Number in the series', tab: 'details' },
  { key: 'language', label: 'Language', tab: 'details' },
  { key: 'chapterNumberStyle', label: 'Chapter numbering', tab: 'details' },
  { key: 'partNumberStyle', label: 'Part numbering', tab: 'details' },
  { key: 'copyrightShowTitle', label: 'Show the book title', tab: 'copyright' },
  { key: 'copyrightShowSubtitle', label: 'Show the subtitle', tab: 'copyright' },
  { key: 'copyrightShowLine', label: 'Show the copyright line', tab: 'copyright' },
  { key: 'copyrightHolder', label: 'Copyright holder', tab: 'copyright' },
  { key: 'copyrightYear', label: 'Copyright year', tab: 'copyright' },
  { key: 'copyrightHolderCustom', label: 'Copyright holder name', tab: 'copyright' },
  { key: 'rightsStatement.enabled', label: 'Rights statement (on/off)', tab: 'copyright' },
  { key: 'rightsStatement.text', label: 'Rights statement text', tab: 'copyright' },
  { key: 'edition', label: 'Edition', tab: 'copyright' },
  { key: 'lccn', label: 'LCCN', tab: 'copyright' },
  { key: 'copyrightShowEdition', label: 'Show the edition', tab: 'copyright' },
  { key: 'contributors', label: 'Co-authors and contributors', tab: 'copyright' },
  { key: 'isbns', label: 'ISBNs', tab: 'copyright' },
  { key: 'fictionStatement.enabled', label: '“Work of fiction” statement (on/off)', tab: 'copyright' },
  { key: 'fictionStatement.text', label: '“Work of fiction” statement text', tab: 'copyright' },
  { key: 'copyrightMisc', label: 'Additional copyright-page text', tab: 'copyright' },
  { key: 'marrowleafStatement', label: 'Marrowleaf line', tab: 'copyright' },
  { key: 'pcnEnabled', label: 'Publisher Control Number (on/off)', tab: 'copyright' },
  { key: 'pcnMode', label: 'Control number format', tab: 'copyright' },
  { key: 'pcnLast', label: 'Last issued control number', tab: 'copyright' },
  { key: 'pcnPrefix', label: 'Control number prefix', tab: 'copyright' },
  { key: 'pcnNext', label: 'Next control number', tab: 'copyright' },
  { key: 'pcnPad', label: 'Minimum digits', tab: 'copyright' },
  { key: 'pcnFixed', label: 'Control number', tab: 'copyright' },
  { key: 'pcnReuse', label: 'Keep the same control number', tab: 'copyright' },
  { key: 'captionStyle.font', label: 'Caption font', tab: 'pictures' },
  { key: 'captionStyle.size', label: 'Caption size', tab: 'pictures' },
  { key: 'captionStyle.style', label: 'Caption style', tab: 'pictures' },
  { key: 'captionStyle.align', label: 'Caption alignment', tab: 'pictures' },
] as const satisfies { key: string; label: string; tab: DetailTab }[];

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
  ...OWN_FIELDS,
  ...Object.entries(REFERENCE_LABELS).map(
    ([key, label]): DetailField => ({ key: `references.${key}` as ReferenceKey, label, tab: 'references' }),
  ),
];

export const KEYS: readonly DetailKey[] = FIELDS.map(({ key }) => key);

/** The saved value of every detail, by its key. */
export type FlatDetails = Record<DetailKey, unknown>;
