import type { RunEstimate } from '../../../shared/characters/answers.ts';
import { formatCount } from '../../app/format.ts';
import { aboutCount, entries } from '../counts.ts';
import type { Progress } from './castRun.ts';

/** What a run and its panel say. */

const KEPT = 'What was read so far is kept: Continue goes on from there.';

export function progressText({ phase, done, total, label, message = '', written = 0, failed = 0 }: Progress): string {
  switch (phase) {
    case 'read':
      return `Reading ${label || '…'} (${Math.min(done + 1, total)} of ${total})`;
    case 'write':
      return `Writing the entries: ${done} of ${total}${label && ` (${label})`}`;
    case 'done':
      return `Done: ${entries(written)} written${failed ? `, ${failed} that couldn’t be put in the format` : ''}.`;
    case 'stopped':
      return message;
    case 'error':
      return `${message} ${KEPT}`;
  }
}

/** The chapters that no model could make anything of, and the people whom it would not write about; empty for none. */
export function leftOutText({ skipped = [], refused = 0 }: Progress): string {
  const chapters = skipped.length - refused;
  const list = (label: string, of: typeof skipped) =>
    of.length ? [`${label}: ${of.map(({ label, reason }) => `${label} (${reason})`).join('; ')}.`] : [];
  return [...list('Not read', skipped.slice(0, chapters)), ...list('Not written', skipped.slice(chapters))].join(' ');
}

export function startLabel(estimate: RunEstimate | undefined, provider: string): string {
  if (estimate?.left) return `Send ${aboutCount(estimate.words)} words to ${provider}`;
  return estimate?.written ? 'Write the entries again' : 'Start';
}

/** "9 of 31 chapters were read by an earlier run (a-model) and are not sent again."; empty when none was. */
export function readBeforeText({ chapters, left, model }: RunEstimate): string {
  if (left >= chapters) return '';
  const by = model && ` (${model})`;
  return `${formatCount(chapters - left)} of ${formatCount(chapters)} chapters were read by an earlier run${by} and are not sent again.`;
}
