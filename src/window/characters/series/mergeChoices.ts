import type { MergeDecision, MergePreview } from '../../../shared/characters/answers.ts';

type Item = MergePreview['items'][number];

/** Whether a book's person may be somebody of the series. */
export const isMatched = ({ matchId }: Item): boolean => matchId !== null;

/** Joins a book's person with one of the series, or with nobody there. */
export const decisionFor = ({ matchId }: Item, target: string | null): MergeDecision =>
  target === null ? { action: 'separate', target: matchId } : { action: 'merge', target };

/**
 * What the review opens with, and what a merge does if the writer changes nothing. Everybody is in it: the series is another
 * one after a merge that stopped, and who is new there must not be taken for somebody who has come meanwhile.
 */
export const proposedDecisions = ({ items }: MergePreview): Record<string, MergeDecision> =>
  Object.fromEntries(items.map((item) => [item.id, decisionFor(item, item.isSeparate ? null : item.matchId)]));
