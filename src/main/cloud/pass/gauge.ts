import type { SyncProgress } from '../../../shared/cloud/types.ts';
import type { Engine } from '../engine.ts';
import type { Files } from '../files/scan.ts';
import { type BlobKind, hasBlob } from '../library/blobs.ts';
import { filesOf, isTombstone, type ListedRecord } from '../library/records.ts';

/** With fewer files to move, no gauge is shown. */
const LEAST_FILES = 5;
/** Milliseconds between two pictures of the gauge. */
const SPACING = 250;

/** The gauge of one pass, and the folders that it counts. */
export interface Gauge {
  progress: SyncProgress;
  folders: Set<string>;
  sentAt: number;
}

/** A folder of the pass: its files when it is here, its record when the cloud has one. */
export interface FolderToCount {
  plan: string;
  blob: BlobKind;
  files?: Files;
  record?: ListedRecord;
  isDeletedHere: boolean;
}

/** Counts what a full pass has to move, and shows a gauge when that is much. Gives the numbers for the log. */
export function startGauge(engine: Engine, folders: FolderToCount[]): { up: number; down: number } {
  const counted = new Set<string>();
  const moved = { up: 0, down: 0, bytes: 0 };
  for (const { plan, blob, files, record, isDeletedHere } of folders) {
    const comes = !files && record && !isTombstone(record) && !isDeletedHere;
    const entries = files
      ? [...files.values()].filter(({ h }) => !h || !hasBlob(engine, h, blob))
      : comes
        ? [...filesOf(record).values()]
        : [];
    if (!entries.length) continue;
    counted.add(plan);
    moved[files ? 'up' : 'down'] += entries.length;
    moved.bytes += entries.reduce((sum, { s }) => sum + s, 0);
  }
  const { up, down, bytes } = moved;
  if (up + down >= LEAST_FILES) {
    const progress: SyncProgress = {
      direction: down > up ? 'down' : 'up',
      booksTotal: counted.size,
      booksDone: 0,
      filesTotal: up + down,
      filesDone: 0,
      bytesTotal: bytes,
      bytesDone: 0,
      title: '',
    };
    engine.gauge = { progress, folders: counted, sentAt: 0 };
    sendProgress(engine, true);
  }
  return { up, down };
}

function sendProgress({ gauge, deps }: Engine, isForced = false): void {
  if (!gauge || (!isForced && Date.now() - gauge.sentAt < SPACING)) return;
  gauge.sentAt = Date.now();
  deps.send('cloud:progress', { ...gauge.progress });
}

/** Names the book or series that is being moved. */
export function showTitle(engine: Engine, plan: string, title: string): void {
  const { gauge } = engine;
  if (!gauge?.folders.has(plan)) return;
  gauge.progress.title = title;
  sendProgress(engine, true);
}

export function fileMoved(engine: Engine, bytes: number, title: string): void {
  const { gauge } = engine;
  if (!gauge) return;
  const { progress } = gauge;
  progress.filesDone = Math.min(progress.filesDone + 1, progress.filesTotal);
  progress.bytesDone = Math.min(progress.bytesDone + bytes, progress.bytesTotal);
  progress.title = title || progress.title;
  sendProgress(engine);
}

export function bookMoved(engine: Engine, plan: string): void {
  const { gauge } = engine;
  if (!gauge?.folders.delete(plan)) return;
  gauge.progress.booksDone = Math.min(gauge.progress.booksDone + 1, gauge.progress.booksTotal);
  sendProgress(engine, true);
}

export function endGauge(engine: Engine): void {
  if (!engine.gauge) return;
  engine.gauge = undefined;
  engine.deps.send('cloud:progress', null);
}
