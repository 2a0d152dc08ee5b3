import type { SyncProgress } from '../../shared/cloud/types.ts';

const KB = 1024;
const MB = 1024 * KB;

/** How far a sync has come, in whole percent: by bytes, else by files. */
export function shareDone({ bytesDone, bytesTotal, filesDone, filesTotal }: SyncProgress): number {
  const share = bytesTotal > 0 ? bytesDone / bytesTotal : filesTotal > 0 ? filesDone / filesTotal : 0;
  return Math.round(100 * share);
}

/** The line under the bar: which book, how many files, how much. */
export function progressLine(progress: SyncProgress): string {
  const { direction, booksTotal, booksDone, title, filesDone, filesTotal } = progress;
  const book = `book ${Math.min(booksTotal, booksDone + 1)} of ${booksTotal}${title && `: ${title}`}`;
  return [
    `${direction === 'down' ? 'Downloading' : 'Uploading'} ${book}`,
    `${filesDone} of ${filesTotal} files`,
    sizes(progress),
    `${shareDone(progress)}%`,
  ].join(' · ');
}

function sizes({ bytesDone, bytesTotal }: SyncProgress): string {
  if (bytesTotal < MB) return `${Math.round(bytesDone / KB)} of ${Math.max(1, Math.round(bytesTotal / KB))} KB`;
  return `${megabytes(bytesDone)} of ${megabytes(bytesTotal)} MB`;
}

const megabytes = (bytes: number) => (bytes / MB).toFixed(bytes < 10 * MB ? 1 : 0);
