import { sortSections } from '../../shared/characters/edit.ts';
import {
  bookOfHeading,
  CORE_SECTIONS,
  NOT_ESTABLISHED,
  NOTES_SECTION,
  SECRETS_SECTION,
  titleKey,
} from '../../shared/characters/entry.ts';
import type { CharacterEntry, EntrySection, HeaderValue } from '../../shared/characters/types.ts';

/** What the form of an entry does to it. Every edit gives a new entry. */

/** Without a value the field leaves the header; the name stays in it, empty. */
export function withField(entry: CharacterEntry, key: string, value: HeaderValue): CharacterEntry {
  const header = new Map(entry.header);
  if (value === '' && key !== 'name') header.delete(key);
  else header.set(key, value);
  return { ...entry, header };
}

export const textField = ({ header }: Pick<CharacterEntry, 'header'>, key: string): string => {
  const value = header.get(key) ?? '';
  return typeof value === 'string' ? value : value.join(', ');
};

/** "Oda, Miss Lanyon" as a list. */
export const namesIn = (typed: string): string[] =>
  typed
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean);

export const isCore = (heading: string): boolean => CORE_SECTIONS.includes(heading);

/** The format names the other ones. */
export const isOwnSection = (heading: string): boolean =>
  !isCore(heading) && ![SECRETS_SECTION, NOTES_SECTION].includes(heading) && bookOfHeading(heading) === undefined;

/** A section whose text would be lost with it. */
export const hasText = ({ body }: EntrySection): boolean => !['', NOT_ESTABLISHED].includes(body.trim());

/** Writes in one section, renames it, or takes it out; by its place, since two may have one heading. */
export const withSection = (
  entry: CharacterEntry,
  at: number,
  change: Partial<EntrySection> | undefined,
): CharacterEntry => ({
  ...entry,
  sections: entry.sections.flatMap((section, place) =>
    place !== at ? section : change ? { ...section, ...change } : [],
  ),
});

/** Adds a section where the format puts it; one that is there already stays as it is. */
export function withNewSection(entry: CharacterEntry, heading: string, books: string[]): CharacterEntry {
  if (entry.sections.some((section) => section.heading === heading)) return entry;
  const isOpen = heading === SECRETS_SECTION || bookOfHeading(heading) !== undefined;
  const added = { heading, body: isOpen ? NOT_ESTABLISHED : '' };
  return { ...entry, sections: sortSections([...entry.sections, added], books) };
}

/** The headings that the form offers to add, from the secrets to the writer's notes. */
export function sectionsToAdd({ sections }: CharacterEntry, books: string[]): string[] {
  const headings = sections.map(({ heading }) => heading);
  const told = new Set(headings.map((heading) => titleKey(bookOfHeading(heading) ?? '')));
  return [
    ...(headings.includes(SECRETS_SECTION) ? [] : [SECRETS_SECTION]),
    ...books.filter((title) => !told.has(titleKey(title))).map((title) => `In ${title}`),
    ...(headings.includes(NOTES_SECTION) ? [] : [NOTES_SECTION]),
  ];
}
