import { MANIFEST } from '../../../shared/book/record.ts';

/** The lines by which git marks two versions of a passage that it could not join. */
const CONFLICT = /^(?:<{7}|>{7}) /m;

const EARLIER = 'put back an earlier version of the file';

/** What is wrong with JSON that is something else. */
export const NO_BOOK = `it does not describe a book. To correct that, ${EARLIER}.`;

/** What to do about a record of many megabytes. */
export const OVERGROWN = 'To see this book again, put back an earlier version of the file.';

/** What is wrong with a record that is no JSON, and what the writer can do about it. `fault` is the parser's own word. */
export function describeDamage(text: string, fault: string): string {
  // What was never copied to the end has zeros in place of the rest, or of everything.
  const rest = text.replaceAll('\0', '').trim();
  if (!rest || text.includes('\0'))
    return `${rest ? 'a part of it' : 'it'} is empty. If no other program is about to write it, ${EARLIER}, or delete it: Marrowleaf then brings back the last one that it has kept. Where it has kept none, it makes a new one of the chapter files a few minutes later.`;
  if (CONFLICT.test(text))
    return `a merge left two versions of some lines in it. Open ${MANIFEST} in a text editor. Wherever lines begin with <<<<<<<, ======= and >>>>>>>, keep one of the two versions between them, and delete these three lines.`;
  const line = /line (\d+)/.exec(fault)?.[1];
  return `${line ? `there is a mistake in line ${line}` : fault}. Open ${MANIFEST} in a text editor and correct it, or ${EARLIER}.`;
}
