import { join } from 'node:path';
import { cutText, shorten } from '../../shared/book/values.ts';
import type { WritingCast } from '../../shared/characters/answers.ts';
import { visibleSections } from '../../shared/characters/edit.ts';
import {
  entrySummary,
  isEstablished,
  parseEntry,
  SECRETS_SECTION,
  sameHeading,
  slugFor,
} from '../../shared/characters/entry.ts';
import { nameMatcher } from '../../shared/characters/names.ts';
import type { CharacterEntry, SetScope } from '../../shared/characters/types.ts';
import type { Library } from '../library/index.ts';
import { listedNames, portraitsIn, timeOf } from './casts.ts';
import { characterIds, charactersDir, readEntry } from './core/entryFiles.ts';
import { inside, outside } from './core/reach.ts';
import { doScopeForBook, type ResolvedSet, resolve } from './core/scopes.ts';
import { readNotes } from './notes.ts';

const LONGEST_FACT = 1500;
const LONGEST_RULINGS = 40_000;
/** What one consistency check may send of a cast. */
const MAX_CHECK_PEOPLE = 40;
const MAX_CHECK_CAST = 120_000;

interface ReadableEntry {
  id: string;
  entry: CharacterEntry;
  /** The person's portrait files. */
  portraits: { file: string; book: string | null }[];
}

/** The entries of a set whose names can be trusted. */
async function readEntries(set: ResolvedSet): Promise<ReadableEntry[]> {
  const portraits = portraitsIn(await listedNames(set.dir));
  const ids = await characterIds(set.dir).catch(() => []);
  const read = ids.map(async (id): Promise<ReadableEntry | null> => {
    const file = await readEntry(set.dir, id, set.decode).catch(() => null);
    const entry = parseEntry(file?.text);
    if (!entry.hasHeader || entry.problems.length) return null;
    return { id, entry, portraits: portraits.get(id) ?? [] };
  });
  return (await Promise.all(read)).filter((entry) => entry !== null);
}

interface BookInSet {
  scope: SetScope;
  set: ResolvedSet;
  title: string;
  /** The title that sections are read up to; none for a book's own set. */
  upTo: string | undefined;
}

/** The set that a book uses, and the book's place in it. */
async function bookInSet(library: Library, bookId: string): Promise<BookInSet> {
  const scope = await library.serial((token) => doScopeForBook(inside(library, token), bookId));
  const set = await resolve(outside(library), scope);
  const title = set.bookList.find(({ id }) => id === bookId)?.title ?? set.name;
  return { scope, set, title, upTo: scope.kind === 'series' ? title : undefined };
}

const nomatchOf = ({ header }: CharacterEntry): string[] => {
  const list = header.get('nomatch');
  return Array.isArray(list) ? list : [];
};

/** The cast as it is shown beside the text of a book: no secrets, and nothing that a later book establishes. */
export async function writingSet(library: Library, bookId: string): Promise<WritingCast> {
  const { scope, set, title, upTo } = await bookInSet(library, bookId);
  const slug = slugFor(title);
  const entries = await readEntries(set);
  const characters = entries.map(async ({ id, entry, portraits }) => {
    const portrait = (portraits.find(({ book }) => book === slug) ?? portraits.find(({ book }) => book === null))?.file;
    return {
      ...entrySummary(entry, id),
      nomatch: nomatchOf(entry),
      facts: visibleSections(entry.sections, set.books, upTo)
        .filter((section) => !sameHeading(section.heading, SECRETS_SECTION) && isEstablished(section.body))
        .map(({ heading, body }) => ({ heading, body: shorten(body, LONGEST_FACT) })),
      portrait: portrait ?? null,
      portraitAt: portrait ? await timeOf(join(charactersDir(set.dir), portrait)) : 0,
    };
  });
  return {
    scope,
    name: set.name,
    book: title,
    books: set.books,
    ignored: set.settings.ignoredNames,
    characters: await Promise.all(characters),
  };
}

/** What one consistency check sends of the cast. */
export interface CastExcerpt {
  book: string;
  people: { id: string; name: string; text: string }[];
  rulings: string;
}

function blockOf({ id, entry }: ReadableEntry, books: string[], upTo: string | undefined): string {
  const { name, aliases } = entrySummary(entry, id);
  const sections = visibleSections(entry.sections, books, upTo).filter(({ body }) => isEstablished(body));
  return [
    `### ${name} (id: ${id})`,
    ...(aliases.length ? [`Also called: ${aliases.join(', ')}`] : []),
    ...sections.map(({ heading, body }) => `#### ${heading}\n${body.trim()}`),
  ].join('\n\n');
}

/** The people that a chapter names, most mentioned first, as an AI that checks the chapter is told about them. */
export async function checkCast(library: Library, bookId: string, text: string): Promise<CastExcerpt> {
  const { scope, set, title, upTo } = await bookInSet(library, bookId);
  const entries = await readEntries(set);
  const people = entries.map(({ id, entry }) => ({ ...entrySummary(entry, id), nomatch: nomatchOf(entry) }));
  const mentions = new Map<string, number>();
  for (const { ids } of nameMatcher(people).find(text))
    for (const id of ids) mentions.set(id, (mentions.get(id) ?? 0) + 1);

  const taken: CastExcerpt['people'] = [];
  let length = 0;
  const named = entries.filter(({ id }) => mentions.has(id));
  for (const person of named.sort((a, b) => mentions.get(b.id)! - mentions.get(a.id)!)) {
    if (taken.length === MAX_CHECK_PEOPLE) break;
    const block = blockOf(person, set.books, upTo);
    if (length + block.length > MAX_CHECK_CAST) continue; // one very long entry leaves room for the others
    length += block.length;
    taken.push({ id: person.id, name: entrySummary(person.entry, person.id).name, text: block });
  }
  const rulings = (await readNotes(outside(library), scope, 'rulings').catch(() => null)) ?? '';
  return { book: title, people: taken, rulings: cutText(rulings.trim(), LONGEST_RULINGS) };
}
