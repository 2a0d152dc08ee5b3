import type { NameField, ReferenceFormatId } from '../../shared/book/types.ts';
import { memberOf } from '../../shared/book/values.ts';

/** One field of a source type in the form. */
interface FieldSpec {
  /** A CSL variable. */
  variable: string;
  label: string;
  /** One line of text when absent. */
  kind?: FieldKind;
}

export type FieldKind = 'text' | 'date' | 'long' | 'url';

interface SourceFields {
  /** Who such a source can have; the first is the role of a new name. */
  roles: readonly NameField[];
  /** In the order of the form. */
  fields: readonly FieldSpec[];
}

interface FieldGroups {
  main: FieldSpec[];
  /** The others, and whether the book's style prints them. */
  more: (Required<FieldSpec> & { prints: boolean })[];
}

/** The people of a source, in the order in which the form lists them. */
export const ROLES: readonly { readonly id: NameField; readonly label: string }[] = [
  { id: 'author', label: 'Author' },
  { id: 'editor', label: 'Editor' },
  { id: 'translator', label: 'Translator' },
  { id: 'container-author', label: 'Author of the book' },
  { id: 'director', label: 'Director' },
  { id: 'recipient', label: 'Recipient' },
  { id: 'interviewer', label: 'Interviewer' },
  { id: 'illustrator', label: 'Illustrator' },
  { id: 'compiler', label: 'Compiler' },
];

const text = (variable: string, label: string): FieldSpec => ({ variable, label });
const date = (variable = 'issued', label = 'Date'): FieldSpec => ({ variable, label, kind: 'date' });
const NOTE: FieldSpec = { variable: 'note', label: 'Note', kind: 'long' };
const URL_FIELDS: readonly FieldSpec[] = [
  { variable: 'URL', label: 'Web address', kind: 'url' },
  date('accessed', 'Date accessed'),
];

const TYPE_FIELDS: Readonly<Record<string, SourceFields>> = {
  book: {
    roles: ['author', 'editor', 'translator', 'illustrator', 'compiler'],
    fields: [
      text('title', 'Title'),
      text('edition', 'Edition'),
      text('volume', 'Volume (one of several)'),
      text('number-of-volumes', 'Number of volumes'),
      text('collection-title', 'Series'),
      text('publisher', 'Publisher'),
      text('publisher-place', 'Place of publication'),
      date(),
      date('original-date', 'First published'),
      text('number-of-pages', 'Number of pages'),
      text('ISBN', 'ISBN'),
      text('DOI', 'DOI'),
      ...URL_FIELDS,
      NOTE,
    ],
  },
  chapter: {
    roles: ['author', 'editor', 'translator', 'container-author'],
    fields: [
      text('title', 'Title of the chapter'),
      text('container-title', 'Title of the book'),
      text('edition', 'Edition'),
      text('volume', 'Volume'),
      text('collection-title', 'Series'),
      text('publisher', 'Publisher'),
      text('publisher-place', 'Place of publication'),
      date(),
      text('page', 'Pages of the chapter'),
      text('ISBN', 'ISBN'),
      text('DOI', 'DOI'),
      ...URL_FIELDS,
    ],
  },
  'article-journal': {
    roles: ['author', 'translator'],
    fields: [
      text('title', 'Title of the article'),
      text('container-title', 'Journal'),
      text('volume', 'Volume'),
      text('issue', 'Issue'),
      date(),
      text('page', 'Pages'),
      text('DOI', 'DOI'),
      ...URL_FIELDS,
    ],
  },
  'article-magazine': {
    roles: ['author'],
    fields: [
      text('title', 'Title of the article'),
      text('container-title', 'Magazine'),
      date(),
      text('volume', 'Volume'),
      text('issue', 'Issue'),
      text('page', 'Pages'),
      ...URL_FIELDS,
    ],
  },
  'article-newspaper': {
    roles: ['author'],
    fields: [
      text('title', 'Title of the article'),
      text('container-title', 'Newspaper'),
      date(),
      text('edition', 'Edition'),
      text('section', 'Section'),
      text('page', 'Pages'),
      text('publisher-place', 'Place'),
      ...URL_FIELDS,
    ],
  },
  webpage: {
    roles: ['author'],
    fields: [
      text('title', 'Title of the page'),
      text('container-title', 'Website'),
      text('publisher', 'Publisher'),
      date(),
      ...URL_FIELDS,
    ],
  },
  thesis: {
    roles: ['author'],
    fields: [
      text('title', 'Title'),
      text('genre', 'Kind (for example, PhD dissertation)'),
      text('publisher', 'University'),
      text('publisher-place', 'Place'),
      date(),
      text('DOI', 'DOI'),
      ...URL_FIELDS,
    ],
  },
  report: {
    roles: ['author', 'editor'],
    fields: [
      text('title', 'Title'),
      text('publisher', 'Institution'),
      text('publisher-place', 'Place'),
      text('number', 'Report number'),
      text('collection-title', 'Series'),
      date(),
      text('DOI', 'DOI'),
      ...URL_FIELDS,
    ],
  },
  manuscript: {
    roles: ['author', 'recipient'],
    fields: [
      text('title', 'Title or description'),
      text('genre', 'Kind (for example, letter, log, deposition)'),
      date(),
      text('archive', 'Archive or library'),
      text('archive_location', 'Reference (collection, box, folio)'),
      text('archive-place', 'Place of the archive'),
      ...URL_FIELDS,
      NOTE,
    ],
  },
  map: {
    roles: ['author', 'editor'],
    fields: [
      text('title', 'Title'),
      text('scale', 'Scale'),
      text('publisher', 'Publisher'),
      text('publisher-place', 'Place of publication'),
      date(),
      text('archive', 'Archive or library'),
      text('archive_location', 'Reference'),
      ...URL_FIELDS,
    ],
  },
  motion_picture: {
    roles: ['director', 'author'],
    fields: [
      text('title', 'Title'),
      text('publisher', 'Studio or distributor'),
      date(),
      text('medium', 'Medium (for example, DVD)'),
      ...URL_FIELDS,
    ],
  },
  personal_communication: {
    roles: ['author', 'recipient', 'interviewer'],
    fields: [
      text('title', 'Title or description'),
      text('genre', 'Kind (for example, letter, interview, e-mail)'),
      date(),
      text('archive', 'Archive or library'),
      text('archive_location', 'Reference'),
    ],
  },
};

/** For the types that only other programs write. */
const OTHER: SourceFields = {
  roles: ['author', 'editor'],
  fields: [
    text('title', 'Title'),
    text('container-title', 'Published in'),
    text('publisher', 'Publisher'),
    text('publisher-place', 'Place'),
    date(),
    text('page', 'Pages'),
    ...URL_FIELDS,
  ],
};

/** What the form shows first. */
const MAIN: Readonly<Record<string, readonly string[]>> = {
  book: ['title', 'edition', 'publisher', 'publisher-place', 'issued'],
  chapter: ['title', 'container-title', 'publisher', 'publisher-place', 'issued', 'page'],
  'article-journal': ['title', 'container-title', 'volume', 'issue', 'issued', 'page'],
  'article-magazine': ['title', 'container-title', 'issued', 'page'],
  'article-newspaper': ['title', 'container-title', 'issued', 'page'],
  webpage: ['title', 'container-title', 'issued', 'URL', 'accessed'],
  thesis: ['title', 'genre', 'publisher', 'issued'],
  report: ['title', 'publisher', 'number', 'issued'],
  manuscript: ['title', 'genre', 'issued', 'archive', 'archive_location'],
  map: ['title', 'scale', 'publisher', 'issued'],
  motion_picture: ['title', 'publisher', 'issued'],
  personal_communication: ['title', 'genre', 'issued'],
};
const OTHER_MAIN = ['title', 'container-title', 'publisher', 'issued'];

/** MLA has words of its own for these. */
const MLA: Readonly<Record<string, string>> = {
  'container-title': 'Title of container (the book, journal or website it is in)',
  issued: 'Publication date',
};

export const typeFields = (type: string): SourceFields => memberOf(TYPE_FIELDS, type) ?? OTHER;

/** A type's fields as the form groups them; `printed` are the variables that the book's style prints, once it is known. */
export function fieldGroups(type: string, printed?: ReadonlySet<string>): FieldGroups {
  const first = memberOf(MAIN, type) ?? OTHER_MAIN;
  const groups: FieldGroups = { main: [], more: [] };
  for (const field of typeFields(type).fields) {
    const prints = !printed || printed.has(field.variable);
    if (first.includes(field.variable) && (prints || field.variable === 'title')) groups.main.push(field);
    else groups.more.push({ kind: 'text', ...field, prints });
  }
  return groups;
}

export function fieldLabel(type: string, variable: string, format: ReferenceFormatId): string {
  const own = typeFields(type).fields.find((field) => field.variable === variable)?.label;
  return (format === 'mla' && memberOf(MLA, variable)) || own || variable;
}

/** The CSL variables that a style prints. */
export const styleVariables = (styleText: string): Set<string> =>
  new Set(
    Array.from(styleText.matchAll(/\bvariable="([^"]+)"/g), ([, names]) => names!.split(/\s+/).filter(Boolean)).flat(),
  );
