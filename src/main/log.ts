import { codeOf } from './libraryError.ts';

/** Notes a failure with its code, message and place, and nothing else that it carries: its details can be a chapter. */
export function logFailure(where: string, error: unknown): void {
  const place = error instanceof Error ? error.stack : String(error);
  console.error(`[${where}]`, ...[codeOf(error), place].filter(Boolean));
}
