import { useEffect } from 'react';
import type { KeptEdits } from '../../shared/library/types.ts';
import { type ToastOptions, useToast } from '../kit/toast.ts';
import { ipcInvoke } from './request.ts';

/** The copies that the writer was told of since the page was loaded, by their paths. */
export const toldOfCopies = new Set<string>();

/**
 * Tells of edits that an earlier window could only keep, until the writer dismisses it: those of a book that opens, or
 * without one those of books that cannot be opened.
 */
export function useKeptEdits(bookId?: string): void {
  const toast = useToast();
  useEffect(() => {
    ipcInvoke('keptEdits:list', bookId).then(
      (kept) => {
        for (const edits of kept.filter(({ path }) => !toldOfCopies.has(path))) {
          toldOfCopies.add(edits.path);
          toast(...keptNotice(edits, !bookId));
        }
      },
      () => {}, // the next start tells of them
    );
  }, [bookId, toast]);
}

function keptNotice(
  { bookId, book, chapter, path, file }: KeptEdits,
  isBookGone: boolean,
): [message: string, options: ToastOptions] {
  const untilDismissed = {
    timeout: 0,
    onDismiss: () => void ipcInvoke('keptEdits:forget', bookId, path).catch(() => {}),
    ...(file && {
      action: { label: 'Show in folder', onClick: () => void ipcInvoke('shell:showItem', file).catch(() => {}) },
    }),
  };
  if (!bookId)
    return [
      `Marrowleaf keeps copies of what you wrote before. They could not be put into ${book}, so they are in its own folder: ${path}`,
      { kind: 'info', ...untilDismissed },
    ];
  const where = `${chapter || 'a chapter'}${isBookGone && book ? ` of “${book}”` : ''}`;
  const gone = isBookGone ? ', which cannot be opened now' : '';
  const place = file === path ? 'in Marrowleaf’s own folder' : `in the book folder${gone}`;
  return [
    `When you last had Marrowleaf open, your last edits in ${where} could not be saved. They are kept ${place}: ${path}`,
    { kind: 'error', ...untilDismissed },
  ];
}
