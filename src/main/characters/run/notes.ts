import { cutText, listOf, recordOf, textOf } from '../../../shared/book/values.ts';
import { nameKey } from '../../../shared/characters/entry.ts';
import { NOTE_FIELDS } from '../../../shared/characters/prompts/index.ts';
import { jsonIn, unframed } from '../../ai/wholeObjects.ts';
import type { ChapterNotes, PersonNote } from './runFile.ts';

const LONGEST_NAME = 120;
const LONGEST_FACT = 600;
const LONGEST_POINT = 400;
const MOST_POINTS = 20;

const short = (value: unknown, length: number) => cutText(textOf(value).trim(), length);

/** The notes in an AI's reply about one chapter; null when it holds none. */
export function parseNotes(reply: string): ChapterNotes | null {
  const { value } = jsonIn(reply);
  const framed = unframed(value, (part) => Array.isArray(part?.people));
  const { people, pov, unclear } = recordOf(framed ?? { people: value });
  if (!Array.isArray(people)) return null;
  const noted = people.flatMap((person) => personNote(recordOf(person)) ?? []);
  if (people.length && !noted.length) return null; // or a chapter full of people would count as empty
  return {
    people: noted,
    pov: short(pov, LONGEST_NAME),
    unclear: listOf(unclear)
      .map((point) => short(point, LONGEST_POINT))
      .filter(Boolean)
      .slice(0, MOST_POINTS),
  };
}

function personNote({ name: written, aliases, unnamed, facts }: Record<string, unknown>): PersonNote | undefined {
  const name = short(written, LONGEST_NAME);
  if (!name) return undefined;
  return {
    name,
    aliases: listOf(aliases)
      .map((alias) => short(alias, LONGEST_NAME))
      .filter((alias) => alias && nameKey(alias) !== nameKey(name)),
    unnamed: unnamed === true,
    facts: listOf(facts)
      .map(recordOf)
      .map(({ field, text }) => ({
        field: NOTE_FIELDS.find((known) => nameKey(known) === nameKey(field)) ?? 'Events',
        text: short(text, LONGEST_FACT),
      }))
      .filter(({ text }) => text),
  };
}
