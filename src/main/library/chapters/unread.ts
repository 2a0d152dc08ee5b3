import { computeLabels } from '../../../shared/book/structure/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import type { UnreadChapter } from '../../../shared/library/types.ts';
import { LibraryError } from '../../libraryError.ts';

/**
 * Fails when a chapter could not be read, for work that must not take an empty text for it. `what` says what did not
 * come about, as the beginning of a sentence.
 */
export function requireAllRead(manifest: Manifest, unread: UnreadChapter[], what = 'Nothing was exported'): void {
  if (!unread.length) return;
  const labels = computeLabels(manifest, manifest);
  const faults = unread.map(({ id, file, missing, error }) => {
    const fault = missing ? 'the file is missing' : `the file could not be read, ${error}`;
    return `${labels.get(id)?.heading || 'a chapter'} (${file}: ${fault})`;
  });
  const advice = [
    unread.some(({ missing }) => !missing) && ' If another program has the file open, close it and try again.',
    unread.some(({ missing }) => missing) &&
      ' A missing file may still be on its way from cloud sync; otherwise restore it, or remove the chapter from the book.',
  ];
  const which = unread.length === 1 ? 'this chapter' : 'these chapters';
  throw new LibraryError(
    'UNREAD',
    `${what}, because ${which} could not be read: ${faults.join('; ')}.${advice.filter(Boolean).join('')}`,
  );
}
