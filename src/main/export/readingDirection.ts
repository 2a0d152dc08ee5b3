import type { Run } from '../../shared/book/types.ts';
import { isReadFromRight } from '../pdf/direction.ts';

/**
 * Whether the paragraph of these runs is read from right to left. Readers and word processors have to be told: else its
 * full stop stands at the wrong end of its line.
 */
export const areReadFromRight = (runs: readonly Run[]): boolean =>
  isReadFromRight(runs.map((run) => (run.text === undefined ? ' ' : run.ref ? '' : run.text)).join(''));
