import { bookOfHeading, CORE_SECTIONS, SECRETS_SECTION, sameHeading } from '../../../shared/characters/entry.ts';
import type { CharacterEntry } from '../../../shared/characters/types.ts';

/** The sections of an entry that a finding may change, each in the entry's own words; last the one about the book. */
export function sectionChoices({ sections }: CharacterEntry, book: string): string[] {
  const own = (heading: string) =>
    sections.find((section) => sameHeading(section.heading, heading))?.heading ?? heading;
  const format = [...CORE_SECTIONS, SECRETS_SECTION];
  const others = sections
    .map(({ heading }) => heading)
    .filter((heading) => bookOfHeading(heading) === undefined && !format.some((known) => sameHeading(known, heading)));
  return [...new Set([...format.map(own), ...others, own(`In ${book}`)])];
}

/** What a section says now; empty when it says nothing yet. */
export const sectionText = ({ sections }: CharacterEntry, heading: string): string =>
  sections.find((section) => sameHeading(section.heading, heading))?.body ?? '';
