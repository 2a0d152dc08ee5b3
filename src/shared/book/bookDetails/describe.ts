import { CAPTION_STYLES } from '../captions.ts';
import { CONTRIBUTOR_ROLES, COPYRIGHT_HOLDERS, isbnTypeLabel } from '../copyright.ts';
import { languageLabel } from '../languages.ts';
import { BACK_PLACES, MARKERS, NUMBERINGS, PLACEMENTS, REFERENCE_FORMATS } from '../references/index.ts';
import type { ContributorEntry, IsbnEntry } from '../types.ts';
import { isRecord, oneLine, shorten, textOf } from '../values.ts';
import { CAPTION_ALIGNMENTS, CAPTION_FONTS, CHAPTER_NUMBER_STYLES, PART_NUMBER_STYLES } from './choices.ts';
import { type DetailKey, FIELDS } from './fields.ts';

type Labels = ReadonlyMap<unknown, string>;

const labelsOf = (table: readonly { readonly id: string; readonly label: string }[]): Labels =>
  new Map(table.map(({ id, label }) => [id, label]));
const labels = (choices: Record<string, string>): Labels => new Map(Object.entries(choices));
const restarts = labelsOf(NUMBERINGS.map(({ id, label }) => ({ id, label: `From 1 on each ${label}` })));
const placements = labelsOf(PLACEMENTS);

/** How details with a fixed set of values show each of them. */
const OPTION_LABELS: { readonly [key in DetailKey]?: Labels } = {
  chapterNumberStyle: labelsOf(CHAPTER_NUMBER_STYLES),
  partNumberStyle: labelsOf(PART_NUMBER_STYLES),
  copyrightHolder: labelsOf(COPYRIGHT_HOLDERS),
  pcnMode: labels({ date: 'Date-based', increment: 'Self-incrementing', fixed: 'Fixed' }),
  'captionStyle.font': labelsOf(CAPTION_FONTS),
  'captionStyle.style': labelsOf(CAPTION_STYLES),
  'captionStyle.align': labelsOf(CAPTION_ALIGNMENTS),
  'references.format': labelsOf(REFERENCE_FORMATS.map(({ id, name }) => ({ id, label: name }))),
  'references.citationPlacement': placements,
  'references.notePlacement': placements,
  'references.citationNumbering': restarts,
  'references.noteNumbering': restarts,
  'references.noteMarkers': labelsOf(MARKERS),
  'references.place': new Map([...labelsOf(BACK_PLACES), ['after', 'After a back-matter section']]),
};

const SHOWN_MAX = 80;
const EMPTY = '(empty)';

const shortened = (value: unknown): string => shorten(oneLine(value), SHOWN_MAX, SHOWN_MAX);

/** "Ada Vane (Editor), Ben Low": each named row with what it is in brackets. */
function describeRows<Row>(value: unknown, nameOf: (row: Row) => unknown, kindOf: (row: Row) => string): string {
  const rows = (Array.isArray(value) ? value.filter(isRecord) : []) as Row[];
  const named = rows
    .map((row) => ({ name: textOf(nameOf(row)).trim(), kind: kindOf(row) }))
    .filter(({ name }) => name)
    .map(({ name, kind }) => (kind ? `${name} (${kind})` : name));
  return shortened(named.join(', ')) || EMPTY;
}

const roleText = ({ role, custom }: ContributorEntry): string =>
  role === 'custom' ? textOf(custom).trim() : (CONTRIBUTOR_ROLES.find(({ id }) => id === role)?.label ?? textOf(role));

/** A detail's value as the writer would recognize it. */
export function describeDetail(key: DetailKey, value: unknown): string {
  if (typeof value === 'boolean') return value ? 'On' : 'Off';
  if (key === 'language') return languageLabel(value);
  if (key === 'captionStyle.size') return `${textOf(value)} pt`;
  if (key === 'contributors') return describeRows<ContributorEntry>(value, ({ name }) => name, roleText);
  if (key === 'isbns') return describeRows<IsbnEntry>(value, (row) => row.value, isbnTypeLabel);
  return OPTION_LABELS[key]?.get(value) ?? (shortened(value) || EMPTY);
}

/** The labels of details as one phrase: "Author name, Subtitle and 4 more details". */
export function detailNames(keys: readonly string[]): string {
  const names = keys.map((key) => FIELDS.find((field) => field.key === key)?.label ?? key);
  if (names.length < 2) return names.join();
  const shown = names.length > 3 ? 2 : names.length - 1;
  const last = names.length > 3 ? `${names.length - shown} more details` : names.at(-1);
  return `${names.slice(0, shown).join(', ')} and ${last}`;
}
