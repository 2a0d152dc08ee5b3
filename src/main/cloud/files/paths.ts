import { sep } from 'node:path';
import { isAgentInstructionFile } from '../../../shared/book/agentFiles.ts';
import { isSetFile } from '../../../shared/characters/set.ts';
import { CONTENTS, DATA_FILES, pathInside } from '../../library/paths.ts';

// Paths are those of records: inside a book's or series' folder, with "/" between names.

/** The folders in which files are looked for; what lies deeper stays on its computer. */
export const SYNCED_DIRS: readonly string[] = ['chapters', 'images', 'characters', 'notes'];

export const isMarkdown = (rel: string): boolean => /\.md$/i.test(rel);
export const isJsonPath = (rel: string): boolean => /\.json$/i.test(rel);
/** Text is compressed; pictures and fonts are already. */
export const isText = (rel: string): boolean => isMarkdown(rel) || isJsonPath(rel);

/** A chapter's file: in `chapters/`, or at the top of a folder of texts that was taken in as a book. */
export function isChapterFile(rel: string): boolean {
  const [, folder, name] = /^(chapters\/)?([^/]+)$/.exec(rel) ?? [];
  if (!name || !isMarkdown(name) || isAgentInstructionFile(name)) return false;
  return folder !== undefined || (name !== CONTENTS && name.toLowerCase() !== 'readme.md');
}

/** Whether a file of a book's folder belongs to the book on every computer. */
export const syncedPath = (rel: string): boolean =>
  DATA_FILES.includes(rel) ||
  isChapterFile(rel) ||
  (/^images\/[^/]+$/.test(rel) && !/\.tmp$/i.test(rel)) ||
  isSetFile(rel) ||
  /^cover\.(jpe?g|png)$/i.test(rel);

/** Names that Windows changes when it stores them. */
const isTrimmed = (rel: string) => sep === '\\' && rel.split('/').some((name) => /[. ]$/.test(name));

/**
 * Where a file of a record lies on this disk; null for one that this computer cannot hold under its very name, or that
 * would lie elsewhere.
 */
export function placeOf(dir: string, rel: string): string | null {
  const path = pathInside(dir, rel);
  return path === `${dir}${sep}${rel.replaceAll('/', sep)}` && !isTrimmed(rel) ? path : null;
}
