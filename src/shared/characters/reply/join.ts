import { normalizeMd } from '../../book/markdown/index.ts';
import type { EntryChange } from '../answers.ts';
import { sortSections } from '../edit.ts';
import {
  bookOfHeading,
  isEstablished,
  nameKey,
  PROFILES,
  parseEntry,
  serializeEntry,
  serializeSections,
  titleKey,
} from '../entry.ts';
import { headerEnd, linesOf } from '../header.ts';
import type { CharacterEntry, EntrySection, HeaderValue } from '../types.ts';
import type { TidiedEntry } from './tidy.ts';

export interface JoinOptions {
  /** The set's titles in reading order. */
  books: string[];
  /** Headings under which the AI's text goes below the writer's where they differ. */
  addBelow?: string[];
}

const flat = (text: HeaderValue | undefined) =>
  String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim();
const saysSomething = (text: HeaderValue | undefined) => isEstablished(flat(text));
const below = (text: string, added: string) => `${text.trimEnd()}\n\n${added.trim()}`;

/** The writer's entry with what an AI's entry adds to it. No word of the writer's changes. */
export function joinEntry(
  currentText: string,
  incoming: TidiedEntry,
  { books, addBelow = [] }: JoinOptions,
): { text: string; changes: EntryChange[] } {
  const entry = parseEntry(currentText);
  const rawHeader = headerAsWritten(currentText);
  const isClean = canRewriteHeader(entry, rawHeader);
  const joined = joinHeaders(entry.header, incoming.header, isClean);
  const { sections, changes } = joinSections(entry.sections, incoming.sections, books, addBelow);
  const isInOrder = sortSections(entry.sections, books).every((section, at) => section === entry.sections[at]);
  const body = { preamble: entry.preamble, sections: isInOrder ? sortSections(sections, books) : sections };
  const text = isClean
    ? serializeEntry({ ...body, header: joined.header })
    : normalizeMd(`${rawHeader}\n\n${serializeSections(body)}`);
  return { text, changes: [...joined.changes, ...changes] };
}

function headerAsWritten(text: string): string {
  const lines = linesOf(text);
  return lines
    .slice(0, headerEnd(lines) + 1)
    .map((line) => line.trimEnd())
    .join('\n');
}

/** Whether the header can be written anew without a change to what the writer typed. */
const canRewriteHeader = ({ hasHeader, problems, header }: CharacterEntry, asWritten: string): boolean =>
  hasHeader &&
  !problems.length &&
  Array.isArray(header.get('aliases') ?? []) &&
  serializeEntry({ header }).trimEnd() === asWritten;

function joinHeaders(own: CharacterEntry['header'], added: CharacterEntry['header'], applied: boolean) {
  const header = new Map(own);
  const changes: EntryChange[] = [];
  const known = new Set([own.get('name') ?? '', ...[own.get('aliases') ?? []].flat()].map(nameKey));
  const names = [added.get('name') ?? '', ...[added.get('aliases') ?? []].flat()].flat().filter((name) => {
    const isNew = name.trim() !== '' && !known.has(nameKey(name));
    known.add(nameKey(name));
    return isNew;
  });
  if (names.length) {
    header.set('aliases', [...[own.get('aliases') ?? []].flat(), ...names]);
    changes.push({ kind: 'aliases', heading: 'aliases', text: names.join(', '), applied });
  }
  for (const { id, label } of PROFILES) {
    const value = added.get(id);
    if (typeof value !== 'string' || !saysSomething(value) || saysSomething(own.get(id))) continue;
    header.set(id, value);
    changes.push({ kind: 'profile', heading: label, text: value, applied });
  }
  return { header, changes };
}

/** What follows the first words of a text, with its own line breaks. */
function afterWords(text: string, count: number): string {
  const word = /\S+/g;
  for (let passed = 0; passed < count; passed++) word.exec(text);
  return text.slice(word.lastIndex).trim();
}

function joinSections(own: EntrySection[], added: EntrySection[], books: string[], addBelow: string[]) {
  const sections = own.map((section) => ({ ...section }));
  const changes: EntryChange[] = [];
  const titles = new Set(books.map(titleKey));
  const matching = (heading: string) => {
    const title = bookOfHeading(heading);
    return sections.find((section) => {
      const other = bookOfHeading(section.heading);
      return title === undefined || other === undefined
        ? section.heading === heading
        : titleKey(other) === titleKey(title);
    });
  };
  for (const { heading, body } of added) {
    if (!saysSomething(body)) continue;
    const title = bookOfHeading(heading);
    const section = matching(heading);
    const change = (kind: EntryChange['kind'], text: string, applied = true) =>
      changes.push({ kind, heading, text, applied });
    if (title !== undefined && titles.size && !titles.has(titleKey(title))) change('unknown', body, false);
    else if (!section) {
      sections.push({ heading, body });
      change('added', body);
    } else if (!saysSomething(section.body)) {
      section.body = body;
      change('filled', body);
    } else {
      const [mine, theirs] = [flat(section.body), flat(body)];
      if (mine.includes(theirs)) continue;
      if (theirs.startsWith(`${mine} `)) {
        const more = afterWords(body, mine.split(' ').length);
        section.body = below(section.body, more);
        change('extended', more);
      } else {
        const applied = addBelow.includes(heading);
        if (applied) section.body = below(section.body, body);
        changes.push({ kind: 'differs', heading, text: body, mine: section.body, applied });
      }
    }
  }
  return { sections, changes };
}
