export type ReferencePlacement = 'bottom' | 'back';
export type ReferenceNumbering = 'page' | 'chapter' | 'part' | 'book';
export type NoteMarkers = 'numbers' | 'letters' | 'roman' | 'symbols';
export type BackPlace = 'start' | 'after' | 'end';
export type ReferenceFormatId =
  'mla' | 'apa' | 'chicago-notes' | 'chicago-author-date' | 'harvard' | 'ieee' | 'mhra' | 'ama';

/** How a book prints its citations and its notes for the reader; made by `cleanReferences`. */
export interface ReferenceSettings {
  format: ReferenceFormatId;
  citations: boolean;
  citationPlacement: ReferencePlacement;
  /** Where citation numbers start again from 1. */
  citationNumbering: ReferenceNumbering;
  citationList: boolean;
  /** Empty for the format's own title. */
  citationListTitle: string;
  notes: boolean;
  notePlacement: ReferencePlacement;
  noteNumbering: ReferenceNumbering;
  noteMarkers: NoteMarkers;
  /** Empty for "Notes". */
  notesTitle: string;
  /** Where the Notes section and the list of sources stand in the back matter. */
  place: BackPlace;
  /** With `place` "after": the id of the back-matter chapter that they follow. */
  after: string;
}

export interface SourceName {
  family?: string;
  given?: string;
  literal?: string;
  suffix?: string;
  'dropping-particle'?: string;
  'non-dropping-particle'?: string;
}

export interface SourceDate {
  /** One list of year, month and day, or two for a range. */
  'date-parts'?: number[][];
  literal?: string | number;
  raw?: string | number;
  season?: string | number;
  circa?: true;
}

export type NameField =
  | 'author'
  | 'editor'
  | 'translator'
  | 'container-author'
  | 'collection-editor'
  | 'editorial-director'
  | 'illustrator'
  | 'interviewer'
  | 'recipient'
  | 'director'
  | 'compiler'
  | 'contributor';

export type DateField = 'issued' | 'accessed' | 'original-date' | 'event-date' | 'submitted';

type SourceNames = { [field in NameField]?: SourceName[] };
type SourceDates = { [field in DateField]?: SourceDate };

/** A CSL-JSON item. Its `id` is the key that citations name; other fields are CSL variables or another program's. */
export interface Source extends SourceNames, SourceDates {
  id: string;
  /** A CSL item type. */
  type: string;
  title?: string | number;
  /** ISO time of the last change, for merges. */
  modified?: string;
  /** ISO time at which the source was last picked for a citation. */
  used?: string;
  [field: string]: unknown;
}

/** The content of `sources.json`; each id stands there once. */
export interface SourcesData {
  version: number;
  sources: Source[];
}
