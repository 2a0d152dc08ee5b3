import type {
  BackPlace,
  Choice,
  NoteMarkers,
  ReferenceFormatId,
  ReferenceNumbering,
  ReferencePlacement,
  ReferenceSettings,
} from '../types.ts';
import { idIn } from '../values.ts';

export interface ReferenceFormat {
  readonly id: ReferenceFormatId;
  readonly name: string;
  readonly short: string;
  /** What stands in the text: the number of a note, the citation itself, or the number of a source in the list. */
  readonly group: 'note' | 'author-date' | 'numeric';
  readonly example: string;
  /** The format's own title for the list of sources. */
  readonly listTitle: string;
  /** The name of its CSL style file. */
  readonly style: string;
}

export const REFERENCE_FORMATS: readonly ReferenceFormat[] = [
  {
    id: 'mla',
    name: 'MLA (9th edition)',
    short: 'MLA',
    group: 'author-date',
    example: '(Varnock 42)',
    listTitle: 'Works Cited',
    style: 'modern-language-association',
  },
  {
    id: 'apa',
    name: 'APA (7th edition)',
    short: 'APA',
    group: 'author-date',
    example: '(Varnock, 2010, p. 42)',
    listTitle: 'References',
    style: 'apa',
  },
  {
    id: 'chicago-notes',
    name: 'Chicago, notes and bibliography',
    short: 'Chicago',
    group: 'note',
    example: '¹',
    listTitle: 'Bibliography',
    style: 'chicago-notes-bibliography',
  },
  {
    id: 'chicago-author-date',
    name: 'Chicago, author-date',
    short: 'Chicago author-date',
    group: 'author-date',
    example: '(Varnock 2010, 42)',
    listTitle: 'References',
    style: 'chicago-author-date',
  },
  {
    id: 'harvard',
    name: 'Harvard (Cite Them Right)',
    short: 'Harvard',
    group: 'author-date',
    example: '(Varnock, 2010, p. 42)',
    listTitle: 'Reference list',
    style: 'harvard-cite-them-right',
  },
  {
    id: 'ieee',
    name: 'IEEE',
    short: 'IEEE',
    group: 'numeric',
    example: '[3]',
    listTitle: 'References',
    style: 'ieee',
  },
  {
    id: 'mhra',
    name: 'MHRA (4th edition)',
    short: 'MHRA',
    group: 'note',
    example: '¹',
    listTitle: 'Bibliography',
    style: 'mhra-notes',
  },
  {
    id: 'ama',
    name: 'AMA (11th edition)',
    short: 'AMA',
    group: 'numeric',
    example: '³',
    listTitle: 'References',
    style: 'american-medical-association',
  },
];

/** Where notes, or the notes that citations become, are printed. */
export const PLACEMENTS: readonly Choice<ReferencePlacement>[] = [
  { id: 'bottom', label: 'At the bottom of the page' },
  { id: 'back', label: 'In a Notes section in the back matter' },
];

/** The unit on which numbers start again from 1. */
export const NUMBERINGS: readonly Choice<ReferenceNumbering>[] = [
  { id: 'page', label: 'page' },
  { id: 'chapter', label: 'chapter' },
  { id: 'part', label: 'part' },
  { id: 'book', label: 'book' },
];

export const MARKERS: readonly Choice<NoteMarkers>[] = [
  { id: 'numbers', label: '1, 2, 3' },
  { id: 'letters', label: 'a, b, c' },
  { id: 'roman', label: 'i, ii, iii' },
  { id: 'symbols', label: '*, †, §' },
];

/** Where the Notes section and the list of sources stand. */
export const BACK_PLACES: readonly Choice<BackPlace>[] = [
  { id: 'start', label: 'At the start of the back matter' },
  { id: 'after', label: 'After' },
  { id: 'end', label: 'At the end' },
];

export const REFERENCES_DEFAULT: Readonly<ReferenceSettings> = {
  format: 'chicago-notes',
  citations: false,
  citationPlacement: 'bottom',
  citationNumbering: 'chapter',
  citationList: true,
  citationListTitle: '',
  notes: false,
  notePlacement: 'bottom',
  noteNumbering: 'chapter',
  noteMarkers: 'numbers',
  notesTitle: '',
  place: 'start',
  after: '',
};

/** The row of a format, of the default one for any other id. */
export function formatOf(id: unknown): ReferenceFormat {
  const known = idIn(REFERENCE_FORMATS, id, REFERENCES_DEFAULT.format);
  return REFERENCE_FORMATS.find((format) => format.id === known) as ReferenceFormat;
}

/** One sentence on what a format puts in the text and where it lists the works. */
export function formatSummary(id: unknown): string {
  const { short, group, example, listTitle, id: known } = formatOf(id);
  if (group === 'note') {
    return `${short} puts a superscript number in the text, like this¹, and the citation in a note. A ${listTitle} at the end is optional.`;
  }
  if (group === 'author-date') {
    return `${short} puts the citation in the text, like ${example}, and lists the works in ${listTitle} at the end.`;
  }
  const number =
    known === 'ama' ? 'a superscript number in the text, like this³' : `a number in the text, like ${example}`;
  return `${short} puts ${number}, and numbers the works in ${listTitle} at the end.`;
}

const BRITISH = new Set(['en-gb', 'en-au', 'en-nz', 'en-ie', 'en-in', 'en-za']);

/** The CSL locale, of the two that the program carries, for a book's language. */
export const cslLocale = (language?: string | null): 'en-GB' | 'en-US' =>
  BRITISH.has((language ?? '').toLowerCase()) ? 'en-GB' : 'en-US';
