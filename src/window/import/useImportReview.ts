import { useMemo, useSyncExternalStore } from 'react';
import type { Reviewing } from './reviewing.ts';
import { countSections, sectionLabels, summaryText } from './reviewRows.ts';

/** What a review shows, with all that follows from its sections. */
export function useImportReview(reviewing: Reviewing) {
  const view = useSyncExternalStore(reviewing.subscribe, reviewing.getView);
  const { analysis, rows } = view;
  const fromRows = useMemo(
    () => ({
      labels: sectionLabels(rows),
      found: reviewing.findDates(rows),
      summary: summaryText(analysis?.totalWords ?? 0, countSections(rows)),
    }),
    [reviewing, analysis, rows],
  );
  return { ...view, ...fromRows };
}

export type ShownReview = ReturnType<typeof useImportReview>;
