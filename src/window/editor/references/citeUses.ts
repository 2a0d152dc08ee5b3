import type { Node as PmNode } from '@tiptap/pm/model';
import type { ChapterRef } from '../../../shared/book/markdown/index.ts';
import { documentRefs } from '../../references/documentRefs.ts';
import type { RefsByChapter } from './bookCitations.ts';

const itemsIn = (refs: readonly ChapterRef[]) => refs.flatMap((ref) => ('cite' in ref ? ref.cite : ref.cites.flat()));

/** How many times each source is cited in the book: in its other chapters, and in the open one but for one citation. */
export function citeUses(
  refs: RefsByChapter,
  open: { chapterId: string; doc: PmNode; edited?: PmNode | undefined },
): Map<string, number> {
  const uses = new Map<string, number>();
  const count = (key: string, by: number) => uses.set(key, (uses.get(key) ?? 0) + by);
  for (const [chapterId, list] of Object.entries(refs))
    if (chapterId !== open.chapterId) for (const { key } of itemsIn(list)) count(key, 1);
  for (const { key } of itemsIn(documentRefs(open.doc))) count(key, 1);
  for (const { key } of open.edited?.attrs.items ?? []) count(key, -1);
  return uses;
}
