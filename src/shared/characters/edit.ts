import {
  bookOfHeading,
  CORE_SECTIONS,
  closedHeading,
  headingOf,
  headingText,
  NOTES_SECTION,
  parseEntry,
  SECRETS_SECTION,
  sameHeading,
  titleKey,
} from './entry.ts';
import { changedLines, headerEnd, ITEM_LINE, linesOf, listText, withWholeLists } from './header.ts';
import type { CharacterEntry, EntrySection } from './types.ts';

type WithHeading = { heading: string };

/** Where the format puts a section: the group it belongs to, and its place in that group. */
function rankOf(heading: string, bookKeys: string[]): [group: number, place: number] {
  const core = CORE_SECTIONS.indexOf(heading);
  if (core >= 0) return [0, core];
  if (heading === SECRETS_SECTION) return [1, 0];
  const title = bookOfHeading(heading);
  if (title === undefined) return [3, heading === NOTES_SECTION ? 1 : 0];
  const book = bookKeys.indexOf(titleKey(title));
  return [2, book < 0 ? bookKeys.length : book];
}

/** The sections in the format's order; `books` are the titles in reading order. */
export function sortSections<S extends WithHeading>(sections: S[], books: string[] = []): S[] {
  const keys = books.map(titleKey);
  const ranks = new Map(sections.map((section) => [section, rankOf(section.heading, keys)]));
  return sections.toSorted((a, b) => {
    const [groupA, placeA] = ranks.get(a)!;
    const [groupB, placeB] = ranks.get(b)!;
    return groupA - groupB || placeA - placeB;
  });
}

/** What is shown to someone reading up to the book `upTo`: nothing of later books. */
export function visibleSections<S extends WithHeading>(sections: S[], books: string[], upTo?: string): S[] {
  if (!upTo) return sections;
  const keys = books.map(titleKey);
  const known = new Set(keys.slice(0, keys.indexOf(titleKey(upTo)) + 1));
  return sections.filter(({ heading }) => {
    const title = bookOfHeading(heading);
    return title === undefined || known.has(titleKey(title));
  });
}

/** A text's own line ends, put back after an edit. */
const withLineEnds = (lines: string[], original: string): string =>
  lines.join(original.includes('\r\n') ? '\r\n' : '\n');

const dropEnd = (lines: string[], from: number): string[] => {
  let end = lines.length;
  while (end > from && !lines[end - 1]!.trim()) end--;
  return lines.slice(0, end);
};

class HeadingInBody extends Error {
  readonly code = 'HEADING_IN_BODY';
  constructor() {
    super('A line of the new text starts with ##, which would start another section. Take the ## out first.');
  }
}

function bodyLines(body: string, heading: string): string[] {
  let lines = linesOf(body.trim());
  const first = headingOf(lines[0]!);
  if (first !== undefined && sameHeading(first, heading)) {
    const next = lines.findIndex((line, at) => at > 0 && line.trim());
    lines = next < 0 ? [''] : lines.slice(next);
  }
  if (lines.some((line) => headingOf(line, Number.POSITIVE_INFINITY) !== undefined)) throw new HeadingInBody();
  return lines;
}

/**
 * The entry's text with the section `heading` holding `body`, added where the format puts it. Every other line stays as
 * it is. Fails with "HEADING_IN_BODY" when the body would start another section.
 */
export function setSectionText(text: string, heading: string, body: string, books: string[] = []): string {
  const lines = linesOf(text);
  const start = headerEnd(lines) + 1;
  const headings = lines
    .map((line, at) => ({ at, heading: at < start ? undefined : headingOf(line) }))
    .filter((found): found is { at: number; heading: string } => found.heading !== undefined);
  const content = bodyLines(body, heading);
  const found = headings.findIndex((candidate) => sameHeading(candidate.heading, heading));
  const block = [found < 0 ? `## ${closedHeading(heading)}` : lines[headings[found]!.at]!, '', ...content, ''];
  let edited: string[];
  if (found >= 0) edited = lines.toSpliced(headings[found]!.at, lengthOf(headings, found, lines), ...block);
  else {
    const added = { at: -1, heading };
    const sorted = sortSections([...headings, added], books);
    const next = sorted[sorted.indexOf(added) + 1];
    edited = next ? lines.toSpliced(next.at, 0, ...block) : [...dropEnd(lines, start), '', ...block];
  }
  while (edited.at(-1) === '') edited.pop();
  return withLineEnds([...edited, ''], text);
}

const lengthOf = (headings: { at: number }[], index: number, lines: string[]) =>
  (headings[index + 1]?.at ?? lines.length) - headings[index]!.at;

/** What was written in a section, with no heading that would start another one. */
const withinSection = (body: string): string[] =>
  linesOf(body).map((line) => (headingOf(line) === undefined ? line : `#${line}`));

/**
 * The text of an entry once a form has made `entry` of it. Only the lines of changed fields and sections are others: the
 * writer's own editors, and other programs, lay the rest out as they like.
 */
export function editedText(text: string, entry: CharacterEntry): string {
  const lines = linesOf(text);
  const end = headerEnd(lines);
  const { header, sections } = parseEntry(text);
  const starts = lines.flatMap((line, at) => (at > end && headingOf(line) !== undefined ? [at] : []));
  const blocks = starts.map((start, at) => lines.slice(start, starts[at + 1]));

  const isSame = (a: EntrySection, b: EntrySection) => a.heading === b.heading && a.body === b.body;
  const shorter = Math.min(sections.length, entry.sections.length);
  let before = 0;
  while (before < shorter && isSame(sections[before]!, entry.sections[before]!)) before++;
  let after = 0;
  while (after < shorter - before && isSame(sections.at(-1 - after)!, entry.sections.at(-1 - after)!)) after++;

  const edited = [
    '---',
    ...changedLines(lines.slice(1, Math.max(end, 1)), header, entry.header),
    '---',
    ...lines.slice(end + 1, starts[0]),
    ...blocks.slice(0, before).flat(),
  ];
  entry.sections.slice(before, entry.sections.length - after).forEach(({ heading, body }, at) => {
    const place = before + at < sections.length - after ? before + at : -1;
    const old = sections[place];
    if (!old && edited.at(-1)!.trim()) edited.push('');
    edited.push(old?.heading === heading ? blocks[place]![0]! : `## ${closedHeading(heading)}`);
    edited.push(
      ...(old?.body === body ? blocks[place]!.slice(1) : ['', ...(body ? [...withinSection(body), ''] : [])]),
    );
  });
  edited.push(...blocks.slice(blocks.length - after).flat());
  return withLineEnds([...dropEnd(edited, 0), ''], text);
}

/**
 * The entry's text with `value` added to the list under `key` in its header, or nothing when the header cannot be
 * changed this way. Only the key's own lines change.
 */
export function addToHeaderList(text: string, key: string, value: string): string | undefined {
  const { hasHeader, header, problems } = parseEntry(text);
  const current = header.get(key) || [];
  if (!hasHeader || problems.length || !Array.isArray(current)) return undefined;
  if (current.includes(value)) return text;
  const lines = linesOf(text);
  const end = headerEnd(lines);
  const line = `${key}: ${listText([...current, value])}`;
  const lineOf = (name: string) => lines.findIndex((row, at) => at > 0 && at < end && row.startsWith(`${name}:`));
  const whole = withWholeLists(lines.slice(0, end));
  const isOfList = (line: number) => ITEM_LINE.test(lines[line]!) || (!whole[line] && lines[line]!.trim());
  const afterItems = (at: number) => {
    let next = at + 1;
    while (next < end && isOfList(next)) next++;
    return next;
  };
  const own = lineOf(key);
  let edited: string[];
  if (own >= 0) edited = lines.toSpliced(own, afterItems(own) - own, line);
  else {
    const aliases = key === 'nomatch' ? lineOf('aliases') : -1;
    const before = aliases >= 0 ? aliases : lineOf('name');
    edited = lines.toSpliced(before < 0 ? end : afterItems(before), 0, line);
  }
  const result = withLineEnds(edited, text);
  const check = parseEntry(result);
  const list = check.header.get(key);
  return !check.problems.length && Array.isArray(list) && list.includes(value) ? result : undefined;
}

/** The entry's text with its book sections for `oldTitle` renamed, or nothing when it has none. */
export function retitleEntry(text: string, oldTitle: string, newTitle: string): string | undefined {
  const old = titleKey(oldTitle);
  let changed = false;
  const result = text.replace(/^(\uFEFF?##[ \t]+In[ \t]+)(.*)$/gm, (line, start: string, rest: string) => {
    const title = headingText(rest);
    if (titleKey(title) !== old) return line;
    changed = true;
    const renamed = rest.replace(title, () => newTitle);
    return start + (headingText(renamed) === newTitle.trim() ? renamed : closedHeading(newTitle));
  });
  return changed ? result : undefined;
}
