import type { UnkeptFormat, UnkeptKind } from '../../../shared/book/markdown/index.ts';

/** What the writer has been told of each chapter's formatting, by "book:chapter", for the life of the window. */
export const unkeptFormatsSeen = new Map<string, ReadonlyMap<UnkeptKind, number>>();

/** Whether a chapter has more of some formatting than the writer has been told of. */
export function hasUnseenFormats(chapter: string, unkept: readonly UnkeptFormat[]): boolean {
  const seen = unkeptFormatsSeen.get(chapter);
  return unkept.some(({ kind, count }) => count > (seen?.get(kind) ?? 0));
}

export function markFormatsSeen(chapter: string, unkept: readonly UnkeptFormat[]): void {
  unkeptFormatsSeen.set(chapter, new Map(unkept.map(({ kind, count }) => [kind, count])));
}
