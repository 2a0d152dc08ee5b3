import { codeOf } from './libraryError.ts';

const HOUR_MS = 3_600_000;
/** The last failure of each place. What is tried again every few seconds would fill the log with one line. */
const lastNoted = new Map<string, { line: string; at: number }>();

/** Notes a failure with its code, message and place, and nothing else that it carries: its details can be a chapter. */
export function logFailure(where: string, error: unknown): void {
  const place = error instanceof Error ? error.stack : String(error);
  const words = [codeOf(error), place].filter(Boolean);
  const line = words.join(' ');
  const last = lastNoted.get(where);
  if (last?.line === line && performance.now() - last.at < HOUR_MS) return;
  lastNoted.set(where, { line, at: performance.now() });
  console.error(`[${where}]`, ...words);
}

/** Has the program run on after a failure that nothing took, with a note of it. */
export function logStrayFailures(): void {
  process.on('unhandledRejection', (error) => logFailure('unhandledRejection', error));
  process.on('uncaughtException', (error) => logFailure('uncaughtException', error));
  // A log that nobody reads any more, as after its terminal is closed, would be a failure to note without end.
  for (const log of [process.stdout, process.stderr]) log.on('error', () => {});
}
