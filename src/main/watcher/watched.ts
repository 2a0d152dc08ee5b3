import { relative, sep } from 'node:path';
import { isAgentInstructionFile } from '../../shared/book/agentFiles.ts';
import { PROMPTS_DIR } from '../../shared/characters/prompts/index.ts';
import { SERIES_ROOT, SERIES_SPELLING } from '../../shared/characters/set.ts';
import type { BookChange } from '../../shared/library/types.ts';
import { isSystemFolder } from '../library/names.ts';
import { ARCHIVE, CONTENTS, SIDE_FILES } from '../library/paths.ts';

type SideFileChange = Extract<BookChange['type'], keyof typeof SIDE_FILES>;
const CHANGES: SideFileChange[] = ['notes', 'spelling', 'aiChecks', 'aiEditor', 'sources'];

/** The data files of a book whose changes are reported, with the change that each stands for. */
export const REPORTED_FILES: ReadonlyMap<string, SideFileChange> = new Map(
  CHANGES.map((change) => [SIDE_FILES[change], change]),
);

/** The names of a path below the bookshelf's folder. */
export const partsOf = (root: string, path: string): string[] => relative(root, path).split(sep);

/** Nothing of the program's lies deeper, and what other programs keep there can be large. */
const DEEPEST = 4;

/**
 * Whether the bookshelf goes on without hearing of a path: archived books, what the program writes for others, hidden
 * folders with the copies it keeps, and temporary files.
 */
export function isIgnored(root: string, path: string, isFolder = false): boolean {
  const parts = partsOf(root, path);
  const [first, second, third] = parts;
  const base = parts.at(-1)!;
  if (!first) return false;
  if (first === ARCHIVE || isSystemFolder(first) || parts.length + Number(isFolder) > DEEPEST) return true;
  if (second === PROMPTS_DIR || (first === SERIES_ROOT && third === PROMPTS_DIR)) return true;
  if (parts.length === 2 && REPORTED_FILES.has(base)) return false;
  if (parts.length === 3 && first === SERIES_ROOT && base === SERIES_SPELLING) return false;
  if (base.startsWith('.') || base.startsWith('~$') || base.toLowerCase().endsWith('.tmp')) return true;
  if (base === CONTENTS) return true;
  return parts.length === 1 && (base.toLowerCase() === 'readme.md' || isAgentInstructionFile(base));
}
