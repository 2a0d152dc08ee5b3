import { isFilled } from '../book/values.ts';
import type { EntryFault, SetWarning } from './answers.ts';
import {
  bookOfHeading,
  type CharacterEntry,
  CORE_SECTIONS,
  IMPORTANCE,
  isValidId,
  nameKey,
  PROFILES,
  parseEntry,
  SECRETS_SECTION,
  titleKey,
} from './entry.ts';
import type { CastSummary, HeaderValue, ProfileId } from './types.ts';

export type { EntryFault, SetWarning } from './answers.ts';

export interface ValidationOptions {
  /** The file name without `.md`; the header's id must match it. */
  id?: string;
  /** The titles that a book section may name, in reading order. */
  books?: string[];
  profiles?: Partial<Record<ProfileId, boolean>>;
  /** For a new entry written by an AI: a missing profile is then an error. */
  strict?: boolean;
}

export interface Validation {
  ok: boolean;
  errors: EntryFault[];
  warnings: EntryFault[];
  entry: CharacterEntry;
}

const IF_UNKNOWN = "write Not established if the manuscript doesn't show it.";

function idFault(id: HeaderValue | undefined, file: string | undefined): EntryFault | undefined {
  if (typeof id !== 'string' || !id) return { code: 'NO_ID', message: 'The header needs an id.' };
  if (!isValidId(id))
    return { code: 'BAD_ID', message: `The id "${id}" must be lowercase words joined by single hyphens.` };
  if (file !== undefined && file.normalize('NFC') !== id.normalize('NFC'))
    return { code: 'ID_NOT_FILE', message: `The id "${id}" must match the file name "${file}.md".` };
  return undefined;
}

function headerFaults({ header, problems }: CharacterEntry, file: string | undefined): EntryFault[] {
  const faults = problems.map((message): EntryFault => ({ code: 'BAD_HEADER', message }));
  const need = (isGood: boolean, code: string, message: string) => {
    if (!isGood) faults.push({ code, message });
  };
  const get = (key: string) => header.get(key);
  const faultOfId = idFault(get('id'), file);
  if (faultOfId) faults.push(faultOfId);
  need(isFilled(get('name')), 'NO_NAME', 'The header needs a name.');
  need(
    IMPORTANCE.some((value) => value === get('importance')),
    'BAD_IMPORTANCE',
    'importance must be principal, supporting, minor.',
  );
  need(
    !header.has('aliases') || Array.isArray(get('aliases')),
    'BAD_ALIASES',
    'aliases must be a list, such as [Wren, Birdie].',
  );
  need(!get('nomatch') || Array.isArray(get('nomatch')), 'BAD_NOMATCH', 'nomatch must be a list, such as [Marsh].');
  need(!Array.isArray(get('group')), 'BAD_GROUP', 'group must be a single line of text.');
  need(
    !header.has('unnamed') || get('unnamed') === 'true' || get('unnamed') === 'false',
    'BAD_UNNAMED',
    'unnamed must be true or false.',
  );
  return faults;
}

/** The places a section can stand in: what comes later in the file may not be of an earlier place. */
const PLACE = { core: 0, secrets: 1, books: 2, free: 3 };

/** Walks the sections of an entry and judges each against what came before it. */
class SectionWalk {
  errors: EntryFault[] = [];
  warnings: EntryFault[] = [];
  seen = new Set<string>();
  #place = PLACE.core;
  #furthestCore = -1;
  #seenBooks = new Set<string>();
  #lastBook = -1;
  #books: string[] | undefined;
  #bookKeys: string[];

  constructor(books: string[] | undefined) {
    this.#books = books;
    this.#bookKeys = (books ?? []).map(titleKey);
  }

  take(heading: string, body: string): void {
    const error = (code: string, message: string) => this.errors.push({ code, message, section: heading });
    const title = bookOfHeading(heading);
    const core = CORE_SECTIONS.indexOf(heading);
    if (core >= 0) this.#core(heading, core, error);
    else if (heading === SECRETS_SECTION) this.#secrets(error);
    else if (title !== undefined) this.#book(heading, title, error);
    else {
      const written = heading
        .replace(/(?<![.:])[.:]+$/, '')
        .trim()
        .toLowerCase();
      const meant = CORE_SECTIONS.find((name) => name.toLowerCase() === written);
      if (meant) error('HEADING_SPELLING', `Write "## ${meant}", not "## ${heading}".`);
      else this.#place = PLACE.free;
      return;
    }
    if (!body.trim()) error('EMPTY_SECTION', `"## ${heading}" is empty: ${IF_UNKNOWN}`);
  }

  #core(heading: string, core: number, error: (code: string, message: string) => void): void {
    if (this.seen.has(heading)) error('DUPLICATE_SECTION', `"## ${heading}" appears twice.`);
    else if (this.#place > PLACE.core)
      error('SECTION_ORDER', `"## ${heading}" must come before the book sections and the sections after them.`);
    else if (this.#furthestCore > core)
      error('SECTION_ORDER', `"## ${heading}" must come before "## ${CORE_SECTIONS[this.#furthestCore]}".`);
    this.seen.add(heading);
    this.#furthestCore = Math.max(this.#furthestCore, core);
  }

  #secrets(error: (code: string, message: string) => void): void {
    if (this.seen.has(SECRETS_SECTION)) error('DUPLICATE_SECTION', `"## ${SECRETS_SECTION}" appears twice.`);
    else if (this.#place > PLACE.secrets)
      error('SECTION_ORDER', `"## ${SECRETS_SECTION}" must come before the book sections.`);
    this.seen.add(SECRETS_SECTION);
    this.#place = Math.max(this.#place, PLACE.secrets);
  }

  #book(heading: string, title: string, error: (code: string, message: string) => void): void {
    const key = titleKey(title);
    if (this.#seenBooks.has(key)) error('DUPLICATE_SECTION', `"## ${heading}" appears twice.`);
    else if (this.#place > PLACE.books) error('SECTION_ORDER', `"## ${heading}" must come before the free sections.`);
    this.#seenBooks.add(key);
    this.#place = Math.max(this.#place, PLACE.books);
    if (!this.#books) return;
    const at = this.#bookKeys.indexOf(key);
    if (at < 0) {
      const list = this.#books.length ? ` (${this.#books.join(', ')})` : '';
      error(
        'UNKNOWN_BOOK',
        `"${title}" is not a book of this set${list}. To keep this section, name a book or change the heading.`,
      );
    } else if (at < this.#lastBook)
      this.warnings.push({ code: 'BOOK_ORDER', message: `"## ${heading}" is out of reading order.`, section: heading });
    else this.#lastBook = at;
  }
}

/** The faults of one entry's text: errors break the format, with warnings it is usable. */
export function validateEntry(
  text: string,
  { id, books, profiles = {}, strict = false }: ValidationOptions = {},
): Validation {
  const entry = parseEntry(text);
  const errors: EntryFault[] = [];
  const warnings: EntryFault[] = [];
  if (entry.hasHeader) {
    errors.push(...headerFaults(entry, id));
    for (const profile of PROFILES)
      if (profiles[profile.id] && !isFilled(entry.header.get(profile.id)))
        (strict ? errors : warnings).push({
          code: 'NO_PROFILE',
          message: `The header needs ${profile.id}: ${IF_UNKNOWN}`,
        });
  } else errors.push({ code: 'NO_HEADER', message: 'The file must start with a header between two lines of ---.' });
  if (entry.preamble.trim())
    errors.push({
      code: 'TEXT_BEFORE_HEADING',
      message: 'There is text between the header and the first heading.',
    });
  const walk = new SectionWalk(books);
  for (const { heading, body } of entry.sections) walk.take(heading, body);
  errors.push(...walk.errors);
  warnings.push(...walk.warnings);
  for (const heading of CORE_SECTIONS)
    if (!walk.seen.has(heading))
      errors.push({ code: 'MISSING_SECTION', message: `"## ${heading}" is missing.`, section: heading });
  return { ok: errors.length === 0, errors, warnings, entry };
}

/** Entries of one cast that may be one person. */
export function validateSet(list: Pick<CastSummary, 'id' | 'name' | 'aliases' | 'unnamed'>[]): SetWarning[] {
  const people = list.filter(({ name, unnamed }) => name && !unnamed);
  const warnings: SetWarning[] = [];
  const names = new Map<string, string>();
  for (const { id, name } of people) {
    const first = names.get(nameKey(name));
    if (first === undefined) names.set(nameKey(name), id);
    else
      warnings.push({
        code: 'DUPLICATE_NAME',
        ids: [first, id],
        message: `${id} and ${first} have the same name: "${name}". Are they one person?`,
      });
  }
  const aliases = new Map<string, string>();
  for (const { id, aliases: own } of people)
    for (const alias of own) {
      const key = nameKey(alias);
      const holder = names.get(key) ?? aliases.get(key);
      if (holder !== undefined && holder !== id)
        warnings.push({
          code: 'ALIAS_CLASH',
          ids: [holder, id],
          message: `The alias "${alias}" of ${id} is also used by ${holder}.`,
        });
      if (!aliases.has(key)) aliases.set(key, id);
    }
  return warnings;
}
