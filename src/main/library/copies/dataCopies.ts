import { basename, join, parse } from 'node:path';
import { MANIFEST } from '../../../shared/book/record.ts';
import { SERIES_FILE } from '../../../shared/characters/set.ts';
import { dayStamp } from '../../../shared/dayStamp.ts';
import { namesIn, readIfThere, reasonOf } from '../../disk.ts';
import { codeOf } from '../../libraryError.ts';
import { decodeText, STAMP } from '../../textFile/index.ts';
import type { Bookshelf } from '../bookshelf.ts';
import type { Library } from '../index.ts';
import { SIDE_FILES } from '../paths.ts';
import { keepSomewhere } from './copiesOutside.ts';
import { dayOf } from './copyNames.ts';
import { lossIn, recordIn } from './lostEntries.ts';
import { lostWords } from './lostWords.ts';
import { FEW_WORDS } from './textCopies.ts';
import {
  addCopy,
  OVERWRITTEN,
  olderThan,
  relabel,
  SAVED,
  thinOut,
  VERSIONS,
  versionStamp,
  WRITER_COPY_DAYS,
} from './versionsFolder.ts';

/**
 * Copies of a book's data files. The writer's last version of each is in `.versions/` as soon as they have saved it: other
 * programs write these files, too, and put back older ones.
 */

/** The reason for a copy of what the writer changed themselves. */
const REPLACED = 'replaced';
/** The files in which there are words of the writer's that are nowhere else. The sources have copies of their own. */
const DAILY: ReadonlySet<string> = new Set([
  MANIFEST,
  SERIES_FILE,
  SIDE_FILES.notes,
  SIDE_FILES.spelling,
  SIDE_FILES.index,
]);
/** The reason for a copy of the record from before the writer deleted chapters: it has their titles and places. */
const BEFORE_DELETION = 'before-deletion';
/** The reason for a copy that the next one replaces, until that is made: a crash or a full disk may come between. */
const FORMER = 'former';
/** What a comment says of its place, which changes with the chapter. */
const PLACE: ReadonlySet<string> = new Set(['quote', 'prefix', 'suffix']);
/** So many of each file stay. */
const COPIES = 20;

export const dataPlace = (id: string, file: string): string => `${id}/${file}`;

interface DataChange {
  /** What the file held before. */
  before?: Uint8Array | null;
  /**
   * The program mends a file by itself, or cloud sync brings it: that only goes on from what the writer saved. Where another
   * program wrote before, no copy is made.
   */
  isRepair?: boolean;
  /** Finds the folder, which may have another name by then; that of the book with the id when left out. */
  dirIn?: (library: Library) => Promise<string>;
}

/** Takes down what a data file of a book or series holds now, so that there will be a copy. */
export function noteData(
  shelf: Bookshelf,
  id: string,
  file: string,
  now: string | Uint8Array,
  { before, isRepair = false, dirIn = async (library) => (await library.locate(id)).dir }: DataChange = {},
): void {
  shelf.uncopied.note(dataPlace(id, file), {
    base: textIn(before),
    text: typeof now === 'string' ? now : textIn(now),
    quiet: 0, // after a crash, what has no copy would pass for another program's
    standsAlone: isRepair,
    keep: async (library, text, from) => {
      try {
        const dir = await dirIn(library);
        return await keepSomewhere(library, dir, (at) => keepData(at, file, text, from, isRepair));
      } catch (error) {
        if (codeOf(error) === 'NOT_FOUND') return null; // it is deleted
        throw error;
      }
    },
  });
}

/** What a data file says, in whatever text format another program has stored it. */
export const textIn = (bytes?: Uint8Array | null): string => (bytes ? decodeText(bytes).text : '');

/** The names of the copies of a data file, oldest first. */
async function copiesOf(dir: string, file: string, reasons: string): Promise<string[]> {
  const copy = new RegExp(`^${stemOf(file)}--${STAMP}--(?:${reasons})(?:-\\d+)?\\.json$`);
  return (await namesIn(join(dir, VERSIONS))).filter((name) => copy.test(name)).sort();
}

const stemOf = (file: string) => parse(file).name.replace(/^\./, '');

export interface DataCopy {
  name: string;
  text: string;
}

const readCopy = async (dir: string, name: string): Promise<DataCopy> => ({
  name,
  text: textIn(await readIfThere(join(dir, VERSIONS, name))),
});

/**
 * The writer's versions of a data file that nobody is known to have written over, newest first. There is more than one when
 * the writer has gone on from what another program had made of theirs, and has not been told of that yet.
 */
export async function savedCopies(dir: string, file: string): Promise<DataCopy[]> {
  const names = await copiesOf(dir, file, SAVED);
  return Promise.all(names.reverse().map((name) => readCopy(dir, name)));
}

/** What the writer's versions of a data file say, newest first; each is read when it is asked for. */
export const savedVersions = (dir: string, file: string): AsyncGenerator<Record<string, unknown>> =>
  versionsOf(dir, file, `${SAVED}|${FORMER}|${OVERWRITTEN}`);

/** The records that may list a chapter which the book has no more, newest first. */
export const formerRecords = (dir: string): AsyncGenerator<Record<string, unknown>> =>
  versionsOf(dir, MANIFEST, `${SAVED}|${FORMER}|${OVERWRITTEN}|${BEFORE_DELETION}`);

async function* versionsOf(dir: string, file: string, reasons: string): AsyncGenerator<Record<string, unknown>> {
  for (const name of (await copiesOf(dir, file, reasons)).reverse()) {
    const said = recordIn((await readCopy(dir, name)).text);
    if (said) yield said;
  }
}

/** Keeps the record from before the writer deleted chapters. They are deleted all the same when it cannot be kept. */
export async function keepBeforeDeletion(dir: string, record: Uint8Array): Promise<void> {
  try {
    const { name } = parse(MANIFEST);
    await addCopy(dir, record, (n) => `${name}--${versionStamp()}--${[BEFORE_DELETION, ...n].join('-')}.json`);
    await thinOut(dir, async () => olderThan(dir, await copiesOf(dir, MANIFEST, BEFORE_DELETION), WRITER_COPY_DAYS));
  } catch (error) {
    console.error('[library] could not keep the record from before a deletion', reasonOf(error));
  }
}

/** Another program has written over what a copy holds: the next one does not take its place. Gives its path. */
export async function markOverwritten(dir: string, file: string, name: string): Promise<string> {
  const path = await relabel(dir, name, OVERWRITTEN);
  // An agent at work can write over twenty of them in an hour.
  const older = async () => (await copiesOf(dir, file, OVERWRITTEN)).slice(0, -COPIES);
  await thinOut(dir, async () => olderThan(dir, await older(), WRITER_COPY_DAYS));
  return path;
}

/** What the writer takes out may be a slip of which they hear later: the last copy of each day stays for a while. */
async function markReplaced(dir: string, file: string, name: string): Promise<void> {
  await relabel(dir, name, REPLACED);
  await thinOut(dir, async () => olderThan(dir, await copiesOf(dir, file, REPLACED), WRITER_COPY_DAYS));
}

/** Whether more than a few words of a data file stand neither in its new text nor in the last copy that stays. */
async function losesText(dir: string, file: string, before: string, now: string): Promise<boolean> {
  const own = wordsIn(recordIn(before));
  if (lostWords(own, [wordsIn(recordIn(now))]) <= FEW_WORDS) return false;
  const last = (await copiesOf(dir, file, REPLACED)).at(-1);
  const kept = last ? (await readCopy(dir, last)).text : '';
  return lostWords(own, [wordsIn(recordIn(now)), wordsIn(recordIn(kept))]) > FEW_WORDS;
}

/** Of copies that are to give way, those of which the next one has all words, but for a few. */
export async function sayNothingNew(
  dir: string,
  copies: readonly string[],
  going: readonly string[],
): Promise<string[]> {
  const read = async (name: string) => wordsIn(recordIn((await readCopy(dir, name)).text));
  const lost = going.map(async (name) => lostWords(await read(name), [await read(copies[copies.indexOf(name) + 1]!)]));
  const counts = await Promise.all(lost);
  return going.filter((_, at) => counts[at]! <= FEW_WORDS);
}

/** Ids and times have neither a blank nor a letter beyond ASCII. Japanese has no blanks. */
const PROSE = /[^!-~]/;

/** All that is said in a record, a paragraph each. */
function wordsIn(value: unknown): string {
  if (typeof value === 'string') return PROSE.test(value) ? value : '';
  const members = Object.entries(value ?? {}).filter(([key]) => !PLACE.has(key));
  return members
    .map(([, member]) => wordsIn(member))
    .filter(Boolean)
    .join('\n\n');
}

/** Gives the copy's path; null when no copy is needed. */
async function keepData(
  dir: string,
  file: string,
  text: string,
  from: string,
  isRepair: boolean,
): Promise<string | null> {
  const [last] = await savedCopies(dir, file);
  if (last?.text === text) return `${VERSIONS}/${last.name}`;
  const isKeptIn = (now: string) => last !== undefined && !lossIn(dir, file, last.text, now);
  const goesOn = isKeptIn(from);
  if (isRepair && !goesOn) return null;
  const surplus: string[] = [];
  // First: neither a power cut nor a folder that moves meanwhile must leave two that the file is compared with.
  if (last && goesOn) {
    const stays = async () =>
      dayOf(last.name) !== dayStamp(new Date()) || (await losesText(dir, file, last.text, text));
    if (!isRepair && DAILY.has(file) && (await stays())) await markReplaced(dir, file, last.name);
    // The writer means what they change; what comes from their other computer may have come from a program there.
    else if (!isRepair || isKeptIn(text)) surplus.push(basename(await relabel(dir, last.name, FORMER)));
    else await markOverwritten(dir, file, last.name);
  }
  const name =
    text && (await addCopy(dir, text, (n) => `${stemOf(file)}--${versionStamp()}--${[SAVED, ...n].join('-')}.json`));
  await thinOut(dir, async () => [
    ...surplus,
    ...(await olderThan(dir, await copiesOf(dir, file, FORMER), WRITER_COPY_DAYS)),
    ...(await copiesOf(dir, file, SAVED)).slice(0, -COPIES),
  ]);
  return name ? `${VERSIONS}/${name}` : null;
}
