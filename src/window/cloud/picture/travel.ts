import type { SyncProgress } from '../../../shared/cloud/types.ts';
import { CLOUD_ROW, columnAt, SHELF_ROW } from './places.ts';

/** So many books have a place of their own; the others share one more. */
export const MOST_BOOKS = 6;
/** A book under way stands at least so far from the row that it left. */
const DEPARTED = 34;

/** A sync as the picture draws it: what moves between the cloud and the shelf. */
export interface Travel {
  isDown: boolean;
  total: number;
  done: number;
  /** What was done when the picture first saw this run: those books do not land once more. */
  doneAtFirst: number;
  /** The measure of all work, in bytes or files, at which the book under way began. */
  startedAt: number;
  /** How far along the book under way is, from 0 to 1. */
  share: number;
}

export const isUsable = (progress: SyncProgress | null | undefined): progress is SyncProgress =>
  !!progress && Number.isFinite(progress.booksTotal) && progress.booksTotal > 0;

const within = (value: number, most: number) => Math.min(Math.max(value || 0, 0), most);

/** The travel after a progress; `before` is what the picture knew of it. */
export function travelOn(before: Travel | undefined, progress: SyncProgress): Travel {
  const isDown = progress.direction === 'down';
  const total = Math.ceil(progress.booksTotal);
  const done = within(Math.floor(progress.booksDone), total);
  const [all, sofar] = (
    progress.bytesTotal > 0 ? [progress.bytesTotal, progress.bytesDone] : [progress.filesTotal, progress.filesDone]
  ).map((value) => value || 0) as [number, number];

  const known = before?.isDown === isDown && before.total === total ? before : undefined;
  const startedAt = !known ? Math.min(sofar, (all * done) / total) : known.done === done ? known.startedAt : sofar;
  const expected = (all - startedAt) / (total - done);
  const share = done < total && expected > 0 ? within((sofar - startedAt) / expected, 1) : 0;
  return { isDown, total, done, doneAtFirst: known?.doneAtFirst ?? done, startedAt, share };
}

/** The middle of a book's column: one of its own, or the one that all others share. */
export const columnOf = ({ total }: Travel, index: number): number =>
  columnAt(Math.min(index, MOST_BOOKS), Math.min(total, MOST_BOOKS + 1));

export const rowsOf = ({ isDown }: Travel) =>
  isDown ? { source: CLOUD_ROW, goal: SHELF_ROW } : { source: SHELF_ROW, goal: CLOUD_ROW };

/** How high a book stands. With `isStill` it does not move on its way. */
export function heightOf(travel: Travel, index: number, isStill: boolean): number {
  const { source, goal } = rowsOf(travel);
  if (index < travel.done) return goal;
  const way = DEPARTED + (isStill ? 0 : 0.9 * travel.share * (SHELF_ROW - CLOUD_ROW - DEPARTED));
  return source + Math.sign(goal - source) * way;
}
