import { codeOf } from './libraryError.ts';

/** Notes a failure with its code, message and place, and nothing else that it carries: its details can be a chapter. */
export function logFailure(where: string, error: unknown): void {
  const place = error instanceof Error ? error.stack : String(error);
  console.error(`[${where}]`, ...[codeOf(error), place].filter(Boolean));
}

/** Has the program run on after a failure that nothing took, with a note of it. */
export function logStrayFailures(): void {
  process.on('unhandledRejection', (error) => logFailure('unhandledRejection', error));
  process.on('uncaughtException', (error) => logFailure('uncaughtException', error));
  // A log that nobody reads any more, as after its terminal is closed, would be a failure to note without end.
  for (const log of [process.stdout, process.stderr]) log.on('error', () => {});
}
