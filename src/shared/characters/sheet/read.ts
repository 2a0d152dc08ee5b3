import { headingText, MAX_HEADING_LINE, PROFILES, serializeEntry, slugFor } from '../entry.ts';
import { linesOf } from '../header.ts';
import type { HeaderValue, Importance, Profiles } from '../types.ts';
import { type EntryFault, validateEntry } from '../validate.ts';
import { buildPerson, paragraphsOf, parseHeading } from './person.ts';

interface SheetPerson {
  id: string;
  name: string;
  aliases: string[];
  importance: Importance;
  group: string;
  unnamed: boolean;
  words: number;
  /** The person's complete entry. */
  text: string;
  errors: EntryFault[];
}

export type NotesTexts = Record<'rulings' | 'open-questions' | 'pov', string>;

export interface SheetReading {
  people: SheetPerson[];
  /** The names of people left out because their text only points at another entry. */
  stubs: string[];
  notes: NotesTexts;
  /** The profiles that at least one person has a value for. */
  profiles: Profiles;
}

interface Block {
  title: string;
  lines: string[];
  people: { heading: string; lines: string[] }[];
}

const SUPPORTING_WORDS = 800;
const STUB_LENGTH = 300;

function blocksOf(text: string): Block[] {
  const blocks: Block[] = [{ title: '', lines: [], people: [] }];
  for (const line of linesOf(text)) {
    if (/^\s*(?:-{3,}|\*{3,}|_{3,})\s*$/.test(line)) continue;
    const marks = line.length <= MAX_HEADING_LINE ? /^##?(?=[ \t])/.exec(line)?.[0] : undefined;
    const title = marks && headingText(line.slice(marks.length));
    const block = blocks.at(-1)!;
    if (!title) (block.people.at(-1)?.lines ?? block.lines).push(line);
    else if (marks === '#') blocks.push({ title, lines: [], people: [] });
    else block.people.push({ heading: title, lines: [] });
  }
  return blocks;
}

const isStub = (body: string) =>
  body.length < STUB_LENGTH && /full entry|see above|entry above|see the entry/i.test(body);

function importanceFor(group: string, words: number): Importance {
  if (/\b(?:principals?|main|protagonists?|leads?)\b/i.test(group)) return 'principal';
  return words >= SUPPORTING_WORDS ? 'supporting' : 'minor';
}

/** Where a block's own text goes: a page of notes for each piece. */
function notesOf({ title, lines }: Block, isPreface: boolean): [keyof NotesTexts, string][] {
  const text = lines.join('\n').trim();
  if (!text) return [];
  if (/\bopen (?:rulings?|questions?)\b/i.test(title)) return [['open-questions', text]];
  if (/\bpov\b|\bpoint of view\b/i.test(title)) return [['pov', text]];
  const prefix = isPreface || !title ? '' : `${title}: `;
  return paragraphsOf(text).map((paragraph) =>
    /^\W*POV roster/i.test(paragraph) ? ['pov', paragraph] : ['rulings', prefix + paragraph],
  );
}

export interface SheetOptions {
  /** The cast's book titles in reading order. */
  books?: string[];
  /** The ids already used in the cast, in lower case. */
  taken?: ReadonlySet<string>;
}

/** Reads any Markdown text as a character sheet. What has no field of its own goes to free sections and notes pages. */
export function readSheet(text: string, { books = [], taken = new Set() }: SheetOptions = {}): SheetReading {
  const blocks = blocksOf(text);
  const firstWithPeople = blocks.findIndex(({ people }) => people.length);
  const prefaceEnd = firstWithPeople < 0 ? blocks.length : firstWithPeople;
  const ids = new Set(taken);
  const people: SheetPerson[] = [];
  const stubs: string[] = [];
  const pages: Record<keyof NotesTexts, string[]> = { rulings: [], 'open-questions': [], pov: [] };
  const profiles = Object.fromEntries(PROFILES.map(({ id }) => [id, false])) as Profiles;

  blocks.forEach((block, at) => {
    for (const [page, piece] of notesOf(block, at < prefaceEnd)) pages[page].push(piece);
    for (const { heading, lines } of block.people) {
      const { name, aliases, unnamed, secret } = parseHeading(heading);
      const body = lines.join('\n').trim();
      if (isStub(body)) {
        if (name) stubs.push(name);
        continue;
      }
      if (!name) continue;
      const person = buildPerson(body, secret, books);
      const id = slugFor(name, ids);
      ids.add(id);
      const words = body.match(/\S+/g)?.length ?? 0;
      const importance = importanceFor(block.title, words);
      const header = new Map<string, HeaderValue>([
        ['id', id],
        ['name', name],
        ['aliases', aliases],
        ['importance', importance],
      ]);
      if (block.title) header.set('group', block.title);
      if (unnamed) header.set('unnamed', 'true');
      for (const [profile, value] of person.profiles) {
        header.set(profile, value);
        profiles[profile] = true;
      }
      const entry = serializeEntry({ header, sections: person.sections });
      const { errors } = validateEntry(entry, { id, books });
      people.push({ id, name, aliases, importance, group: block.title, unnamed, words, text: entry, errors });
    }
  });
  const joined = (page: keyof NotesTexts) => pages[page].join('\n\n');
  const notes = { rulings: joined('rulings'), 'open-questions': joined('open-questions'), pov: joined('pov') };
  return { people, stubs, notes, profiles };
}
