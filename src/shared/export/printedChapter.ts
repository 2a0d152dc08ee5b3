import { attachNotes } from '../book/comments.ts';
import { mdToBlocks } from '../book/markdown/index.ts';
import type { Block, BookNotes, ChapterEntry, ChapterLabel } from '../book/types.ts';
import { textOf } from '../book/values.ts';
import type { BookReferences } from '../references/bookReferences.ts';

/** What every export reads of a chapter in the same way. */

/** How the notes and citations of a chapter print, and which of the writer's comments stand beside it. */
export interface PrintedWith {
  notes?: BookNotes | null | undefined;
  /** Without them, notes and citations are left out. */
  refs?: BookReferences | null | undefined;
  markerOf?: ((noteId: string) => string | undefined) | undefined;
}

/** The blocks of a chapter, with comments beside them and with markers and formatted citations in the text. */
export function printedBlocks(
  texts: Readonly<Record<string, string>>,
  chapterId: string,
  { notes, refs, markerOf }: PrintedWith,
): Block[] {
  const blocks = mdToBlocks(texts[chapterId] ?? '', { refs: Boolean(refs) });
  attachNotes(blocks, notes?.[chapterId]);
  return refs ? refs.apply(chapterId, blocks, markerOf) : blocks;
}

/** The heading of a chapter of the main text: label and title, or what there is of them. */
export const printedHeading = (chapter: ChapterEntry, label: ChapterLabel | undefined): string =>
  chapter.unnumbered && !textOf(chapter.title).trim() ? '' : (label?.heading ?? '');

/** The chapter's own word on whether the contents list it, where it has one. */
export const ownToc = ({ toc }: ChapterEntry): { toc?: boolean } => (typeof toc === 'boolean' ? { toc } : {});
