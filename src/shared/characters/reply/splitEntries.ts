import { stringOf } from '../../book/values.ts';
import { CORE_SECTIONS, parseEntry, SECRETS_SECTION, slugFor } from '../entry.ts';
import { NOTES_PAGES } from '../set.ts';
import type { ReplyFile } from './bundle.ts';
import { eachLineWith, firstCharOf, isFence, MARK_MAX, opensHeader, tidied } from './lines.ts';

/** A heading, bold or code line that is nothing but a file's name. Some AIs number them, or write "File:" before. */
const NAMED =
  /^(?![*_-][ \t])(?=[#*_`])[^\p{L}\p{N}]*(?:(?:(?:file|datei|fichier|archivo|arquivo|bestand|файл|文件|ファイル) ?)?\d*(?:[.):][^\p{L}\p{N}]+|：[^\p{L}\p{N}]*)){0,2}([\p{L}\p{N}][^\s`*]*\.md)[`*_:]*[ \t]*$/iu;

/** Others put each file into a tag. */
const TAG = /^[ \t]*<\/?(?:file|document|artifact)\b(?:[^<>\n]*["']([^"'<>\n]+\.md)["'])?[^<>\n]*>[ \t]*$/gim;

/** A file as it is found in a reply: an entry from its header on, or what stands behind a line with its name. */
interface FoundFile {
  /** None for an entry that only its header names. */
  path?: string;
  from: number;
  to: number;
  hasHeader: boolean;
  /** It begins in a fence, which ends before what the AI says behind it. */
  isFenced: boolean;
  fences: { from: number; to: number; isClosing: boolean }[];
}

const isNotesPage = ({ path = '' }: FoundFile): boolean => NOTES_PAGES.some(({ file }) => path.endsWith(file));

/** Files one behind the other without mark lines: entries, and whatever stands behind a line with its name. */
export function splitEntries(reply: string): ReplyFile[] {
  const text = reply.replace(TAG, (_, name?: string) => (name ? `### ${name}` : ''));
  const files: FoundFile[] = [];
  let isFenced = false;
  const begin = (file: Pick<FoundFile, 'path' | 'from' | 'hasHeader'>, at: number) => {
    const last = files.at(-1);
    if (last) last.to = at;
    files.push({ ...file, isFenced, to: text.length, fences: [] });
  };
  eachLineWith(text, '-#*_`~', (start, end) => {
    const first = firstCharOf(text, start);
    const last = files.at(-1);
    if (isFence(text, first)) {
      isFenced = !isFenced || /\w/.test(text.slice(first, end));
      // What is said between a file's name and its fence is no part of it.
      if (isFenced && last && !last.hasHeader && !last.fences.length) Object.assign(last, { from: end + 1, isFenced });
      last?.fences.push({ from: start, to: end + 1, isClosing: !isFenced });
    } else if (text.startsWith('---', first)) {
      if (text.slice(first + 3, end).trim() || !opensHeader(text, end)) return;
      if (!last || last.hasHeader || isNotesPage(last)) return begin({ from: start, hasHeader: true }, start);
      Object.assign(last, { from: start, hasHeader: true, isFenced });
    } else if (end - first <= MARK_MAX) {
      const path = NAMED.exec(text.slice(first, end))?.[1]?.replaceAll('\\', '/');
      if (path) begin({ path, from: end + 1, hasHeader: false }, start);
    }
  });
  return files.flatMap((file) => {
    const body = tidied(ownText(text, file));
    return body ? { path: file.path ?? `characters/${idOf(body)}.md`, text: body } : [];
  });
}

const SECTION = /^## .*$/gm;
const SECTION_OF_FORMAT = new RegExp(`^## (?:${[...CORE_SECTIONS, SECRETS_SECTION].join('|')}|In )`, 'i');

/**
 * A file's text without fences. Behind a closing one stands what the AI says of its work, or the rest of the entry: some put
 * only its header into the fence.
 */
function ownText(text: string, { from, to, isFenced, fences }: FoundFile): string {
  let [firstSection, lastSection, lastOfFormat] = [to, from, from];
  for (const { index, 0: line } of text.slice(from, to).matchAll(SECTION)) {
    lastSection = from + index;
    firstSection = Math.min(firstSection, lastSection);
    if (SECTION_OF_FORMAT.test(line)) lastOfFormat = lastSection;
  }
  let own = '';
  let at = from;
  for (const fence of fences) {
    if (fence.from < from) continue;
    own += text.slice(at, fence.from);
    at = fence.to;
    if (!isFenced || !fence.isClosing) continue;
    const isHeaderAlone = firstSection > fence.from;
    if ((isHeaderAlone ? lastSection : lastOfFormat) < fence.from) return own;
    if (!isHeaderAlone || !text.slice(at, firstSection).trim()) continue;
    own += '\n';
    at = firstSection;
  }
  return own + text.slice(at, to);
}

/** The id that an entry gives itself, or the one for its name. */
function idOf(text: string): string {
  const close = /\n[ \t]*---[ \t]*\n/.exec(text);
  const { header } = parseEntry(close ? text.slice(0, close.index + close[0].length) : text);
  return stringOf(header.get('id')) || slugFor(stringOf(header.get('name')));
}
