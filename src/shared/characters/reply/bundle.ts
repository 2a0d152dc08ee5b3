import { stringOf, withLineFeeds } from '../../book/values.ts';
import { parseEntry, slugFor } from '../entry.ts';
import { NOTES_PAGES } from '../set.ts';

// A bundle is several files in one text, each behind a line that names it. Entries go to chat AIs as one, and come back
// as one. What comes back can be megabytes of any shape, so it is read in one pass that looks at the start of each line.

export const BUNDLE_END = '=== end ===';
/** Ends an answer that goes on in the next one. */
export const BUNDLE_MORE = '=== continued ===';
export const bundleMark = (path: string): string => `=== ${path} ===`;

/** A longer line never names a file. */
const MARK_MAX = 300;
const FILE_NAME = /\.(?:md|markdown|txt)$/i;
const CLOSING_NAME = /^(?:end|continued|more)(?![\p{L}\p{N}_])/iu;
const EMPHASIS_AROUND = /^[`*_]+|[`*_]+$/g;
/** A name as an AI writes it into a mark line, which tells a reply from a sheet of the writer's own. */
const PLAIN_NAME = /^[`*_]*[^\s=`*_]+\.(?:md|markdown|txt)[`*_]*$/;

/** One file of what an AI gave back. */
export interface ReplyFile {
  path: string;
  text: string;
  /** Why an entry that a run has written does not fit the format. */
  failed?: string[];
}

export function bundleText(files: { rel: string; text: string }[]): string {
  return [...files.flatMap(({ rel, text }) => [bundleMark(rel), text.trimEnd()]), BUNDLE_END, ''].join('\n');
}

const isBlank = (char: string | undefined) => char === ' ' || char === '\t';

/** Where the line that begins at `start` has its first character that is no blank. */
function firstCharOf(text: string, start: number): number {
  let at = start;
  while (isBlank(text[at])) at++;
  return at;
}

/** The name between the equals signs of the line from `start` to `end`, or nothing for any other line. */
function markedName(text: string, start: number, end: number): string | undefined {
  if (end - start > MARK_MAX) return undefined;
  const first = firstCharOf(text, start);
  let last = end;
  while (last > first && isBlank(text[last - 1])) last--;
  let [from, to] = [first, last];
  while (from < last && text[from] === '=') from++;
  while (to > from && text[to - 1] === '=') to--;
  return from - first >= 3 && last - to >= 3 ? text.slice(from, to).trim() : undefined;
}

/** Whether a header opens behind the line that ends at `lineEnd`. */
const opensHeader = (text: string, lineEnd: number): boolean => {
  let start = lineEnd + 1;
  for (;;) {
    const end = text.indexOf('\n', start);
    const first = firstCharOf(text, start);
    if (end < 0 || first < end) return text.startsWith('id:', start) || text.startsWith('name:', start);
    start = end + 1;
  }
};

/** Calls `look` for each line that begins, behind blanks, with one of the characters. It ends the search with `true`. */
function eachLineWith(text: string, chars: string, look: (start: number, end: number) => unknown): void {
  for (let start = 0; start < text.length; ) {
    const found = text.indexOf('\n', start);
    const end = found < 0 ? text.length : found;
    const first = firstCharOf(text, start);
    if (first < end && chars.includes(text[first]!) && look(start, end) === true) return;
    start = end + 1;
  }
}

/** Whether a text is what an AI gives back, and no character sheet. */
export function looksLikeBundle(reply: string): boolean {
  const text = withLineFeeds(reply);
  let isReply = false;
  eachLineWith(text, '=-', (start, end) => {
    if (text.startsWith('---', start)) isReply = !text.slice(start + 3, end).trim() && opensHeader(text, end);
    else isReply = PLAIN_NAME.test(markedName(text, start, end) ?? '');
    return isReply;
  });
  return isReply;
}

const tidied = (text: string) => `${text.trim()}\n`;

/** The files of an AI's reply, or of several answers pasted one behind the other. What the AI says between them is left out. */
export function parseBundle(reply: string): ReplyFile[] {
  const text = withLineFeeds(reply);
  const files: ReplyFile[] = [];
  let open: { path: string; from: number } | undefined;
  const close = (at: number) => {
    const body = open && open.from < at ? text.slice(open.from, at).trim() : '';
    if (open && body) files.push({ path: open.path, text: `${body}\n` });
    open = undefined;
  };
  eachLineWith(text, '=`~', (start, end) => {
    const first = firstCharOf(text, start);
    if (text[first] !== '=') {
      if (!open || !(text.startsWith('```', first) || text.startsWith('~~~', first))) return;
      if (text.slice(open.from, start).trim()) close(start);
      else open.from = end + 1;
      return;
    }
    const name = markedName(text, start, end)?.replace(EMPHASIS_AROUND, '').trim() ?? '';
    const closes = CLOSING_NAME.test(name);
    if (!closes && !FILE_NAME.test(name)) return;
    close(start);
    if (!closes) open = { path: name.replaceAll('\\', '/'), from: end + 1 };
  });
  close(text.length);
  return files.length ? files : splitEntries(text);
}

/** Entries one behind the other without lines that name them. */
function splitEntries(text: string): ReplyFile[] {
  const starts: number[] = [];
  const fences: [from: number, to: number][] = [];
  eachLineWith(text, '-`~', (start, end) => {
    const first = firstCharOf(text, start);
    if (text.startsWith('```', first) || text.startsWith('~~~', first)) fences.push([start, end + 1]);
    else if (text.startsWith('---', first) && !text.slice(first + 3, end).trim() && opensHeader(text, end))
      starts.push(start);
  });
  let fence = 0;
  return starts.map((start, index) => {
    const end = starts[index + 1] ?? text.length;
    let body = '';
    let from = start;
    for (; fence < fences.length && fences[fence]![0] < end; fence++) {
      const [fenceStart, fenceEnd] = fences[fence]!;
      if (fenceStart < start) continue;
      body += text.slice(from, fenceStart);
      from = fenceEnd;
    }
    const entry = tidied(body + text.slice(from, end));
    return { path: `characters/${idOf(entry)}.md`, text: entry };
  });
}

/** The id that an entry gives itself, or the one for its name. */
function idOf(text: string): string {
  const close = /\n[ \t]*---[ \t]*\n/.exec(text);
  const { header } = parseEntry(close ? text.slice(0, close.index + close[0].length) : text);
  return stringOf(header.get('id')) || slugFor(stringOf(header.get('name')));
}

type NotesPage = (typeof NOTES_PAGES)[number]['id'];

export interface SortedFiles {
  entries: ReplyFile[];
  notes: { page: NotesPage; text: string }[];
  /** The paths of all other files. */
  ignored: string[];
}

/** Tells entries and notes pages by their names, whatever folder a zip has put them into. */
export function sortFiles(files: ReplyFile[]): SortedFiles {
  const sorted: SortedFiles = { entries: [], notes: [], ignored: [] };
  for (const file of files) {
    const parts = file.path.split(/[/\\]/).filter(Boolean);
    const path = parts.join('/');
    const name = (parts.at(-1) ?? '').toLowerCase().replace(/\.(?:markdown|txt)$/, '.md');
    const folder = (parts.at(-2) ?? '').toLowerCase();
    const page = NOTES_PAGES.find((candidate) => candidate.file === name);
    if (page && folder !== 'characters') sorted.notes.push({ page: page.id, text: file.text });
    else if (folder !== 'notes' && /^\uFEFF?---[ \t]*(?:\r\n?|\n)/.test(file.text))
      sorted.entries.push({ ...file, path });
    else sorted.ignored.push(path);
  }
  return sorted;
}
