import type { DetectorSummary } from '../../../shared/ai/types.ts';
import type { AiCheck } from '../../../shared/book/types.ts';
import { countOf } from '../../app/format.ts';
import { detectionLabel, type Judgement } from '../../editor/marks/detections.ts';

/** What is said of a detector's result. */

/** A share as a detector gives it, or a dash when it gives none. */
export const percentText = (percent: number | null | undefined): string =>
  typeof percent === 'number' ? `${Math.round(percent)}%` : '—';

export function highlightSummary(passages: readonly Judgement[]): string {
  if (!passages.length) return 'Nothing highlighted.';
  const human = passages.filter(({ label }) => detectionLabel(label) === 'human').length;
  return `${countOf(passages.length, 'passage')} highlighted${human ? ` (${human} human-written)` : ''}.`;
}

export function checkTooltipText(check: AiCheck): string {
  const { detector, detectorName, scope, date, humanPercent, metric } = check;
  const when = new Date(date);
  return [
    detectorName || detector,
    scope === 'selection' ? 'selection' : 'whole chapter',
    when.getTime() ? when.toLocaleString([], { dateStyle: 'short', timeStyle: 'short' }) : '',
    typeof humanPercent === 'number' ? `human ${percentText(humanPercent)}` : '',
    metric === 'probability' ? 'AI likelihood (probability)' : 'share of text',
  ]
    .filter(Boolean)
    .join(' · ');
}

/** How alarming the last check is. */
export const gradeOf = ({ aiPercent }: AiCheck): 'high' | 'mid' | 'low' =>
  (aiPercent ?? 0) >= 50 ? 'high' : (aiPercent ?? 0) >= 15 ? 'mid' : 'low';

/** The shares that a detector gives, in one line. */
export const resultText = ({ metric, aiPercent, assistedPercent, humanPercent }: Partial<DetectorSummary>): string =>
  [
    `${metric === 'probability' ? 'AI likelihood' : 'AI-generated'} ${percentText(aiPercent)}`,
    typeof assistedPercent === 'number' && `AI-assisted/mixed ${percentText(assistedPercent)}`,
    `human ${percentText(humanPercent)}`,
  ]
    .filter(Boolean)
    .join(', ');
