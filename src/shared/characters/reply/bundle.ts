import { withLineFeeds } from '../../book/values.ts';
import { NOTES_PAGES } from '../set.ts';
import { eachLineWith, firstCharOf, isBlank, isFence, MARK_MAX, opensHeader, tidied } from './lines.ts';
import { splitEntries } from './splitEntries.ts';

// A bundle is several files in one text, each behind a line that names it. Entries go to chat AIs as one, and come back
// as one.

export const BUNDLE_END = '=== end ===';
/** Ends an answer that goes on in the next one. */
export const BUNDLE_MORE = '=== continued ===';
export const bundleMark = (path: string): string => `=== ${path} ===`;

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

/** The files of an AI's reply, or of several answers pasted one behind the other. What the AI says between them is left out. */
export function parseBundle(reply: string): ReplyFile[] {
  const text = withLineFeeds(reply);
  const files: ReplyFile[] = [];
  let open: { path: string; from: number } | undefined;
  const close = (at: number) => {
    const body = open && open.from < at ? tidied(text.slice(open.from, at)) : '';
    if (open && body) files.push({ path: open.path, text: body });
    open = undefined;
  };
  eachLineWith(text, '=`~', (start, end) => {
    const first = firstCharOf(text, start);
    if (text[first] !== '=') {
      if (!open || !isFence(text, first)) return;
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

/** Whether a reply with mark lines stops before the last one: no AI writes a longer answer than it can. */
export function isUnfinished(reply: string): boolean {
  const text = withLineFeeds(reply);
  let last = '';
  eachLineWith(text, '=', (start, end) => {
    const name = markedName(text, start, end)?.replace(EMPHASIS_AROUND, '').trim() ?? '';
    if (CLOSING_NAME.test(name) || FILE_NAME.test(name)) last = name;
  });
  return last !== '' && !/^end$/i.test(last);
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
