import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { IMAGE_DIR } from '../../../shared/book/images/index.ts';
import { readJson } from '../../../shared/book/json.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import { textOf } from '../../../shared/book/values.ts';
import { PROMPT_FILES, PROMPTS_DIR } from '../../../shared/characters/prompts/index.ts';
import { CHARACTERS_DIR, NOTES_DIR } from '../../../shared/characters/set.ts';
import { locateSeries } from '../../characters/core/seriesFiles.ts';
import { isBehindLink, readIfThere, readWhole } from '../../disk.ts';
import {
  cutOffWritesIn,
  type DecodeOptions,
  decodeText,
  removeCutOffWrites,
  shortFileName,
} from '../../textFile/index.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { keepOriginalBytes, keepVersion, VERSIONS } from '../copies/index.ts';
import { _readBook } from '../locate.ts';
import { CONTENTS, listedName } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { decodeOptions } from '../record/manifest.ts';

/** The folders of a book or a series that files are written to, each with the one whose `.versions/` takes its texts. */
export const FOLDERS = [
  { folder: '', home: '' },
  { folder: 'chapters', home: '' },
  { folder: IMAGE_DIR, home: '' },
  { folder: CHARACTERS_DIR, home: CHARACTERS_DIR },
  { folder: NOTES_DIR, home: NOTES_DIR },
];

/** What the program writes there of its own: nobody's words are in it. */
const OWN_FILES = [
  ...[...new Set(FOLDERS.map(({ home }) => home))].map((home) => join(home, VERSIONS, '.gitignore')),
  ...Object.values(PROMPT_FILES).map((name) => join(PROMPTS_DIR, name)),
];

/**
 * Clears away the temporary files of writes that were cut off, as by a power cut, in a book and in its series. The one
 * that was to become a chapter, a page of the cast or a list of comments may hold the writer's last words, or those of a
 * program that wrote at the same moment: they are kept among the versions.
 */
export async function _clearCutOffWrites(shelf: Bookshelf, token: QueueToken, id: string): Promise<void> {
  const { dir, m } = await _readBook(shelf, token, id);
  const chapters = allChapters(m).map(({ chapter }) => listedName(chapter.file));
  await clear(dir, decodeOptions(m), new Set(chapters.flatMap((file) => [file, shortFileName(file)])));
  if (m.seriesId) await clear((await locateSeries(shelf, textOf(m.seriesId))).dir);
}

async function clear(dir: string, decode?: DecodeOptions, chapters: ReadonlySet<string> = new Set()): Promise<void> {
  for (const { folder, home } of FOLDERS) {
    const isElsewhere = await isBehindLink(dir, join(dir, folder, '*'));
    for (const { path, target } of await cutOffWritesIn(join(dir, folder))) {
      if (isElsewhere && !chapters.has(listedName(`${folder}/${target}`))) continue; // It need not be the program's.
      const mayHoldWords = /\.(?:md|json)$/i.test(target) && target !== CONTENTS;
      if (!mayHoldWords || (await isKept(join(dir, home), decode, path, join(dir, folder, target))))
        await rm(path, { force: true });
    }
  }
  for (const file of OWN_FILES) await removeCutOffWrites(join(dir, file));
}

async function isKept(dir: string, decode: DecodeOptions | undefined, path: string, target: string): Promise<boolean> {
  const bytes = await readWhole(path);
  if ((await readIfThere(target))?.equals(bytes)) return true;
  if (/\.json$/i.test(target)) return !isData(bytes) || (await keepOriginalBytes(dir, target, bytes, 'unsaved')) !== '';
  const { text } = decodeText(bytes, decode);
  return !text.trim() || (await keepVersion(dir, target, text, 'unsaved')) !== '';
}

/** Whether a data file was written to its end. */
function isData(bytes: Uint8Array): boolean {
  try {
    readJson(decodeText(bytes).text);
    return true;
  } catch {
    return false;
  }
}
