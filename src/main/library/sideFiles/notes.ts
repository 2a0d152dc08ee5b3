import { COMMENT_COLORS } from '../../../shared/book/comments.ts';
import { mergeNotes } from '../../../shared/book/merge/index.ts';
import type { BookNotes, StickyNote } from '../../../shared/book/types.ts';
import { isRecord, isSet, listOf, recordOf, setText, textOf } from '../../../shared/book/values.ts';
import type { Bookshelf } from '../bookshelf.ts';
import type { Library } from '../index.ts';
import { _locate, locate } from '../locate.ts';
import { SIDE_FILES } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { undisturbed } from '../trackedWrites.ts';
import { readSideFile, sideFileForWrite, withMember, writeSideFile } from './file.ts';

const FILE = SIDE_FILES.notes;

/** A chapter's comments as they are stored. */
export const cleanNotes = (notes: unknown): StickyNote[] =>
  listOf(notes)
    .filter(isRecord)
    .filter((note) => isSet(note.id))
    .map((note) => ({
      id: textOf(note.id),
      quote: textOf(note.quote),
      prefix: textOf(note.prefix),
      suffix: textOf(note.suffix),
      text: textOf(note.text),
      color: COMMENT_COLORS.find((color) => color === note.color) ?? 'yellow',
      created: textOf(note.created),
      updated: setText(note.updated, textOf(note.created)),
      resolved: isSet(note.resolved),
      resolvedAt: isSet(note.resolved) ? textOf(note.resolvedAt) : '',
    }));

const cleanAllNotes = (data: unknown): BookNotes =>
  Object.fromEntries(
    Object.entries(recordOf(data))
      .map(([chapterId, notes]) => [chapterId, cleanNotes(notes)] as const)
      .filter(([, notes]) => notes.length),
  );

/** The writer's comments of a book. */
export const readNotes = async (dir: string): Promise<BookNotes> => cleanAllNotes(await readSideFile(dir, FILE));

export const getNotes = async (library: Library, id: string): Promise<BookNotes> =>
  readNotes((await locate(library, id)).dir);

/**
 * Saves a chapter's comments. With `base`, what the window last had of them, comments that another program changed
 * meanwhile are merged; without it the list replaces the one on disk.
 */
export async function _saveNotes(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  chapterId: string,
  notes: StickyNote[],
  base?: StickyNote[] | null,
): Promise<StickyNote[]> {
  const mine = stamped(cleanNotes(notes));
  return undisturbed(async () => {
    const { dir } = await _locate(shelf, token, id);
    const file = await sideFileForWrite(dir, FILE, cleanAllNotes);
    const onDisk = new Map(Object.entries(file.data)).get(chapterId) ?? [];
    const merged = base
      ? mergeNotes({ [chapterId]: cleanNotes(base) }, { [chapterId]: mine }, { [chapterId]: onDisk })
      : { [chapterId]: mine };
    const saved = new Map(Object.entries(merged)).get(chapterId) ?? [];
    await writeSideFile(shelf, token, file, withMember(file.data, chapterId, saved.length ? saved : null), 1);
    return saved;
  });
}

function stamped(notes: StickyNote[]): StickyNote[] {
  const now = new Date().toISOString();
  return notes.map((note) => ({
    ...note,
    created: note.created || now,
    updated: note.updated || now,
    resolvedAt: note.resolved ? note.resolvedAt || now : '',
  }));
}
