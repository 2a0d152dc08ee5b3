import { shorten } from '../../../shared/book/values.ts';
import { bookOfHeading, NOTES_SECTION } from '../../../shared/characters/entry.ts';
import type { EntrySection, Importance } from '../../../shared/characters/types.ts';
import type { CastPerson, LoadedCast } from './bookCast.ts';

/** What a card says first of a person. */
const CARD_FACT_HEADINGS = ['Primary role', 'Physical description'];

export const IMPORTANCE_LABELS: Record<Importance | '', string> = {
  principal: 'Principal',
  supporting: 'Supporting',
  minor: 'Minor',
  '': '',
};

/** Compares headings and titles, whatever their emphasis and case. */
const headingKey = (text?: string): string => (text ?? '').replaceAll('*', '').trim().toLowerCase();

const factOf = ({ facts }: CastPerson, heading: string): EntrySection | undefined =>
  facts.find((fact) => headingKey(fact.heading) === headingKey(heading));

/** What a writer in the middle of a sentence wants to know of a person. */
export const cardFacts = ({ book }: Pick<LoadedCast, 'book'>, person: CastPerson): EntrySection[] =>
  [
    ...CARD_FACT_HEADINGS.map((heading) => factOf(person, heading)),
    person.facts.find(({ heading }) => {
      const title = bookOfHeading(heading);
      return title !== undefined && headingKey(title) === headingKey(book);
    }),
    factOf(person, NOTES_SECTION),
  ].filter((fact) => fact !== undefined);

export const roleOf = (person: CastPerson): string => firstSentence(factOf(person, CARD_FACT_HEADINGS[0]!)?.body ?? '');

/** The first sentence of a Markdown text as plain words, cut at a limit. */
export function firstSentence(text: string, limit = 90): string {
  const plain = text
    .replace(/[*_`#>]/g, '')
    .replace(/^\s*-\s+/gm, '')
    .replace(/\s+/g, ' ')
    .trim();
  const sentence = /^.*?[.!?](?=\s|$)/.exec(plain)?.[0] ?? plain;
  return shorten(sentence, limit);
}
