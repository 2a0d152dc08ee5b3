import { sortSections } from '../edit.ts';
import {
  bookOfHeading,
  CORE_SECTIONS,
  IMPORTANCE,
  isEstablished,
  NOT_ESTABLISHED,
  nameKey,
  PROFILES,
  parseEntry,
  SECRETS_SECTION,
  titleKey,
} from '../entry.ts';
import type { CharacterEntry, EntrySection, HeaderValue, Importance, Profiles } from '../types.ts';

/** Words that AIs use in place of the format's three. */
const IMPORTANCE_WORDS: Record<string, Importance> = {
  main: 'principal',
  major: 'principal',
  primary: 'principal',
  protagonist: 'principal',
  secondary: 'supporting',
  recurring: 'supporting',
  background: 'minor',
};

export type TidiedEntry = Pick<CharacterEntry, 'header' | 'preamble' | 'sections'>;

export interface TidyOptions {
  /** The set's titles in reading order. */
  books: string[];
  profiles: Partial<Profiles>;
}

/** Brings an AI's entry into the format where that changes nothing that it says. Nothing is validated. */
export function tidyEntry(text: string, { books, profiles }: TidyOptions): TidiedEntry {
  const { header, preamble, sections } = parseEntry(text);
  return { header: tidyHeader(header, profiles), preamble, sections: tidySections(sections, books) };
}

function tidyHeader(written: Map<string, HeaderValue>, profiles: Partial<Profiles>): Map<string, HeaderValue> {
  const header = new Map(written);
  const aliases = header.get('aliases');
  if (typeof aliases === 'string')
    header.set(
      'aliases',
      aliases
        .split(',')
        .map((alias) => alias.trim())
        .filter(Boolean),
    );
  const word = nameKey(header.get('importance'));
  const importance =
    IMPORTANCE.find((value) => value === word) ?? (Object.hasOwn(IMPORTANCE_WORDS, word) && IMPORTANCE_WORDS[word]);
  if (importance) header.set('importance', importance);
  for (const { id } of PROFILES)
    if (profiles[id] && !String(header.get(id) ?? '').trim()) header.set(id, NOT_ESTABLISHED);
  return header;
}

/** A heading as the format writes it, when it is one of the format's. */
function tidyHeading(heading: string, books: string[]): { heading: string; isCore: boolean; isFree: boolean } {
  const bare = heading.replace(/(?<![.:])[.:]+$/, '').trim();
  const core = CORE_SECTIONS.find((name) => nameKey(name) === nameKey(bare));
  if (core) return { heading: core, isCore: true, isFree: false };
  if (nameKey(bare) === nameKey(SECRETS_SECTION)) return { heading: SECRETS_SECTION, isCore: false, isFree: false };
  const title = bookOfHeading(bare);
  const book = title === undefined ? undefined : books.find((known) => titleKey(known) === titleKey(title));
  return { heading: book === undefined ? heading : `In ${book}`, isCore: false, isFree: title === undefined };
}

function tidySections(written: EntrySection[], books: string[]): EntrySection[] {
  const sections = new Map<string, string>();
  for (const section of written) {
    const { heading, isCore, isFree } = tidyHeading(section.heading, books);
    const body = section.body.trim();
    const before = sections.get(heading);
    if (before !== undefined)
      sections.set(heading, isEstablished(before) ? [before, body].filter(Boolean).join('\n\n') : body || before);
    else if (body || isCore || isFree) sections.set(heading, body || (isCore ? NOT_ESTABLISHED : ''));
  }
  for (const heading of CORE_SECTIONS) if (!sections.has(heading)) sections.set(heading, NOT_ESTABLISHED);
  return sortSections(
    [...sections].map(([heading, body]) => ({ heading, body })),
    books,
  );
}
