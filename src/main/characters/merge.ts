import { basename, join } from 'node:path';
import { normalizeMd } from '../../shared/book/markdown/index.ts';
import { oneLine, shorten } from '../../shared/book/values.ts';
import type { MergeCandidate, MergeDecision, MergePreview, SeriesPlace } from '../../shared/characters/answers.ts';
import { isEstablished, parseEntry, slugFor } from '../../shared/characters/entry.ts';
import { entryMatcher, matchEntries, proposeMerges, textWithoutId } from '../../shared/characters/matching.ts';
import { entryDifferences, mergeEntry, notesFromBook, renamedEntry } from '../../shared/characters/merge.ts';
import { CHARACTERS_DIR, NOTES_DIR, NOTES_PAGES } from '../../shared/characters/set.ts';
import { reasonOf } from '../disk.ts';
import { trashChapterFile } from '../library/trash.ts';
import { LibraryError } from '../libraryError.ts';
import { readTextFile } from '../textFile/index.ts';
import { listedNames, readAll, type SetEntry } from './casts.ts';
import { entryFile } from './core/entryFiles.ts';
import { guardedWrite } from './core/guardedWrite.ts';
import type { Reach, Turn } from './core/reach.ts';
import { doUpdateSettings, type ResolvedSet, resolve } from './core/scopes.ts';
import { PortraitMover } from './mergePortraits.ts';
import { type NotesPageId, notePath, notesOf } from './notes.ts';
import { dropPrompts } from './promptFiles.ts';
import { checkJoining, doAddBookToSeries } from './series/membership.ts';

/** What tells somebody from others of the same name, who may be of one family. */
function aboutOf({ group, text }: SetEntry): string {
  const background = parseEntry(text).sections.find(({ heading }) => heading === 'Background')?.body ?? '';
  const begin = isEstablished(background) ? shorten(oneLine(background), 60) : '';
  return begin && group ? `${begin} (${group})` : begin || group;
}

/** What merging a book's cast into a series would do; nothing is changed. */
export async function mergePreview(reach: Reach, bookId: string, seriesId: string): Promise<MergePreview> {
  const book = await resolve(reach, { kind: 'book', id: bookId });
  const series = await resolve(reach, { kind: 'series', id: seriesId });
  const [bookCast, seriesCast] = [await readAll(book), await readAll(series)];
  const inSeries = new Map(seriesCast.map((entry) => [entry.id, entry]));
  const proposals = proposeMerges(bookCast, seriesCast);
  const notes = await notesOf(book);
  return {
    book: book.name,
    series: series.name,
    items: bookCast.map((entry, at) => {
      const { reason, matchId, others, isSeparate } = proposals[at]!;
      const { id, name, importance, text } = entry;
      const candidate = (id: string | null): MergeCandidate => {
        const match = id === null ? undefined : inSeries.get(id);
        return match
          ? {
              matchId: match.id,
              matchName: match.name,
              matchAbout: aboutOf(match),
              differences: entryDifferences(match.text, text),
            }
          : { matchId: null, matchName: '', matchAbout: '', differences: [] };
      };
      const about = aboutOf(entry);
      return { id, name, about, importance, reason, ...candidate(matchId), others: others.map(candidate), isSeparate };
    }),
    notes: NOTES_PAGES.filter(({ id }) => notes[id].trim()).map(({ id, label }) => ({ id, label })),
  };
}

export interface MergeBookOptions extends SeriesPlace {
  /** By the book entry's id; without one a person is merged with their match, or added. */
  decisions?: Record<string, MergeDecision>;
}

/**
 * Merges a book's cast into a series and puts the book into it. The book's own files go last, so a merge that stops leaves
 * the book with all it had, and it can be started again.
 */
export async function doMergeBook(
  turn: Turn,
  bookId: string,
  seriesId: string,
  { decisions = {}, ...place }: MergeBookOptions = {},
): Promise<{ added: number; merged: number }> {
  const book = await resolve(turn, { kind: 'book', id: bookId });
  const series = await resolve(turn, { kind: 'series', id: seriesId });
  await checkJoining(turn, bookId, seriesId, place);
  const cast = await readAll(book);
  const notes = await notesOf(book);
  const portraits = new PortraitMover(turn, book, series);
  const counts = await mergePeople(turn, book, cast, series, decisions, portraits);
  await mergeNotes(turn, notes, book, series);
  await doAddBookToSeries(turn, bookId, seriesId, { ...place, merged: true });
  const profiles = Object.fromEntries(Object.entries(book.settings.profiles).filter(([, isOn]) => isOn));
  if (Object.keys(profiles).length) await doUpdateSettings(turn, series.scope, { profiles });
  await removeOwnCast(turn, book, cast, notes, portraits);
  await dropPrompts(book.dir);
  return counts;
}

/**
 * Finds those whom an earlier merge that stopped has added to the series already, each of them once. Whoever the writer told
 * a person from is none, however alike they are.
 */
function copiesIn(seriesCast: SetEntry[]) {
  const copies = Map.groupBy(seriesCast, ({ text }) => textWithoutId(text));
  const found = new Set<string>();
  return ({ text }: SetEntry, toldFrom: string | null): string | undefined => {
    const copy = copies.get(textWithoutId(text))?.find(({ id }) => id !== toldFrom && !found.has(id));
    if (copy) found.add(copy.id);
    return copy?.id;
  };
}

async function mergePeople(
  turn: Turn,
  book: ResolvedSet,
  cast: SetEntry[],
  series: ResolvedSet,
  decisions: Record<string, MergeDecision>,
  portraits: PortraitMover,
): Promise<{ added: number; merged: number }> {
  const seriesCast = await readAll(series);
  const matches = matchEntries(cast, seriesCast);
  const current = new Map(seriesCast.map((entry) => [entry.id, entry]));
  const matchOf = entryMatcher(seriesCast);
  const addedBefore = copiesIn(seriesCast);
  const taken = new Set(seriesCast.map(({ id }) => id.toLowerCase()));
  const books = [...series.books, book.name];
  const counts = { added: 0, merged: 0 };
  for (const [at, entry] of cast.entries()) {
    const decision: MergeDecision = Object.hasOwn(decisions, entry.id) ? decisions[entry.id]! : {};
    const isSeparate = decision.action === 'separate';
    const { matchId } = matches[at]!;
    const targetId = isSeparate ? null : (decision.target ?? matchId);
    const target = targetId === null ? undefined : current.get(targetId);
    if (target) {
      const text = mergeEntry(target.text, entry.text, { id: target.id, picks: decision.picks, books });
      if (text !== normalizeMd(target.text)) {
        const what = `${target.name}'s entry`;
        await guardedWrite(turn, entryFile(series.dir, target.id), text, {
          base: target.text,
          keepReplaced: true,
          decode: series.decode,
          what,
        });
        current.set(target.id, { ...target, text });
      }
      await portraits.copy(entry, target.id);
      counts.merged++;
    } else {
      const { target: toldFrom = matchOf(entry).matchId } = decision;
      const there = isSeparate ? addedBefore(entry, toldFrom) : undefined;
      const id = there ?? slugFor(entry.name, taken);
      taken.add(id);
      if (!there) {
        const what = `${entry.name}'s entry`;
        await guardedWrite(turn, entryFile(series.dir, id), renamedEntry(entry.text, { id }), { base: '', what });
      }
      await portraits.copy(entry, id);
      counts.added++;
    }
  }
  return counts;
}

async function mergeNotes(
  turn: Turn,
  notes: Record<NotesPageId, string>,
  book: ResolvedSet,
  series: ResolvedSet,
): Promise<void> {
  const existing = await notesOf(series);
  for (const { id, label } of NOTES_PAGES) {
    if (!notes[id].trim()) continue;
    const text = notesFromBook(existing[id], book.name, notes[id]);
    if (text === normalizeMd(existing[id])) continue; // an earlier merge that stopped has written it
    await guardedWrite(turn, notePath(series.dir, id).file, text, {
      base: existing[id],
      decode: series.decode,
      what: `The ${label} page`,
    });
  }
}

/**
 * Moves a book's own cast to the recycle bin, now that the series has it. What changed meanwhile stays to be merged, and so
 * does whatever else the writer keeps beside the cast.
 */
async function removeOwnCast(
  turn: Turn,
  book: ResolvedSet,
  cast: SetEntry[],
  notes: Record<NotesPageId, string>,
  portraits: PortraitMover,
): Promise<void> {
  const isStill = async (file: string, text: string) =>
    (await readTextFile(join(book.dir, file), book.decode)).text === text;
  const stuck: string[] = [];
  const remove = async (file: string, isMerged: () => Promise<boolean>) => {
    try {
      if (await isMerged()) await trashChapterFile(turn.shelf, book.dir, file);
    } catch (error) {
      console.error('[characters] could not remove', file, reasonOf(error));
      if (file.endsWith('.md')) stuck.push(basename(file));
    }
  };
  for (const { id, text } of cast) {
    const file = `${CHARACTERS_DIR}/${id}.md`;
    await remove(file, () => isStill(file, text));
  }
  for (const name of await listedNames(book.dir))
    await remove(`${CHARACTERS_DIR}/${name}`, () => portraits.hasCopied(name));
  for (const page of NOTES_PAGES) {
    const file = `${NOTES_DIR}/${page.file}`;
    if (notes[page.id].trim()) await remove(file, () => isStill(file, notes[page.id]));
  }
  if (stuck.length)
    throw new LibraryError(
      'IO',
      `${book.name} has joined the series with all its characters, but goes on using its own until they are out of its folder: ${stuck.join(', ')} could not be moved to the Recycle Bin. Close any program that uses them, and merge again.`,
    );
}
