import type { ChapterRef } from '../book/markdown/index.ts';
import type { ReferencePlan } from '../book/references/settings.ts';

/** The references of a chapter without the citations in notes that do not print: these take no part in the others. */
export const printedRefs = (refs: readonly ChapterRef[], { notes }: Pick<ReferencePlan, 'notes'>): ChapterRef[] =>
  refs.map((ref) => ('note' in ref && !notes.on ? { ...ref, cites: [] } : ref));
