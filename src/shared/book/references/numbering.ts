import { toRoman } from '../numerals.ts';
import { allChapters } from '../structure/index.ts';
import type { Structure } from '../types.ts';

/**
 * The chapters, in reading order, whose notes are counted before a chapter's own. Only numbers that run through a
 * part or the book have any; the chapters outside parts of one section count together.
 */
export function chaptersBefore(m: Partial<Structure>, chapterId: string, numbering: string): string[] {
  if (numbering !== 'book' && numbering !== 'part') return [];
  const places = allChapters(m);
  const at = places.findIndex(({ chapter }) => chapter.id === chapterId);
  const own = places[at];
  if (!own) return [];
  return places
    .slice(0, at)
    .filter(({ part, section }) => numbering === 'book' || (part === own.part && section === own.section))
    .map(({ chapter }) => chapter.id);
}

/** How many notes come before a chapter's first one in its series; `counts` holds the notes of each chapter by id. */
export const notesBefore = (
  m: Partial<Structure>,
  chapterId: string,
  numbering: string,
  counts: Readonly<Record<string, number>>,
): number =>
  chaptersBefore(m, chapterId, numbering)
    .map((id) => counts[id])
    .reduce<number>((sum, count) => sum + (typeof count === 'number' && count > 0 ? count : 0), 0);

export function chaptersAround(m: Partial<Structure>, chapterId: string): { before: string[]; after: string[] } {
  const ids = allChapters(m).map(({ chapter }) => chapter.id);
  const at = ids.indexOf(chapterId);
  return at < 0 ? { before: [], after: [] } : { before: ids.slice(0, at), after: ids.slice(at + 1) };
}

/** The series of note symbols. The double dagger is not among them: the bundled fonts lack it. */
const SYMBOLS: readonly string[] = ['*', '†', '§', '¶'];
const LETTERS = [...'abcdefghijklmnopqrstuvwxyz'];

/** The series once through, then each sign doubled, then tripled, and so on. */
const repeated = (series: readonly string[], n: number): string =>
  (series[(n - 1) % series.length] ?? '').repeat(Math.ceil(n / series.length));

/** What marks note `n`, counted from 1. */
export function noteMarker(n: number, markers: unknown = 'numbers'): string {
  const number = Number.isFinite(n) ? Math.max(1, Math.floor(n)) : 1;
  if (markers === 'letters') return repeated(LETTERS, number);
  if (markers === 'symbols') return repeated(SYMBOLS, number);
  return markers === 'roman' ? toRoman(number) : String(number);
}
