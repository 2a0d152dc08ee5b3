import { COMMENT_COLORS } from '../../../shared/book/comments.ts';
import type { StickyNote, TextAnchor } from '../../../shared/book/types.ts';

/** A comment as the window has it. */
export interface ChapterComment extends StickyNote {
  /** It was added here, and nothing has been written in it yet. */
  isNew?: boolean;
}

const newCommentId = (): string => `n${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`;

export function newComment(anchor: TextAnchor): ChapterComment {
  const now = new Date().toISOString();
  return {
    id: newCommentId(),
    ...anchor,
    text: '',
    color: COMMENT_COLORS[0]!,
    created: now,
    updated: now,
    resolved: false,
    resolvedAt: '',
    isNew: true,
  };
}

/** A comment as it is stored. */
export function storedComment({ isNew: _, ...comment }: ChapterComment): StickyNote {
  return comment;
}

/** Without the new comments that say nothing, but for one that the writer is at. */
export const savableComments = (list: readonly ChapterComment[], keepId?: string): StickyNote[] =>
  list.filter(({ id, text, isNew }) => !isNew || text.trim() || id === keepId).map(storedComment);

/** The comments whose passage stands in the text, in the order of `inText`, then the others by their age. */
export function inTextOrder(list: readonly ChapterComment[], inText: readonly string[]): ChapterComment[] {
  const places = new Map(inText.map((id, place) => [id, place]));
  const placeOf = ({ id }: ChapterComment) => places.get(id) ?? inText.length;
  return list.toSorted((a, b) => placeOf(a) - placeOf(b) || byAge(a, b));
}

export const byAge = (a: StickyNote, b: StickyNote): number =>
  a.created < b.created ? -1 : a.created > b.created ? 1 : 0;
