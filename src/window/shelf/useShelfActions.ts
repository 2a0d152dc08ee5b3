import { useMemo } from 'react';
import type { BookSummary } from '../../shared/library/types.ts';
import { useApp } from '../app/context.ts';
import { ipcInvoke } from '../app/request.ts';
import { useToast } from '../kit/toast.ts';
import type { ShelfDialog } from './ShelfDialogs.tsx';
import { useBookActions } from './useBookActions.ts';

export type ShelfActions = ReturnType<typeof useShelfActions>;

/** What the cards and the book in hand can ask for. The same record as long as nothing it rests on changes. */
export function useShelfActions(refresh: () => Promise<void>, show: (dialog: ShelfDialog) => void) {
  const { openBook, openCharacters } = useApp();
  const toast = useToast();
  const bookActions = useBookActions(refresh);
  return useMemo(() => {
    const change = (operation: Promise<unknown>) => operation.then(refresh, bookActions.showError);
    return {
      ...bookActions,
      // Who has been in the only chapter of a book goes on at its end, as with "Continue writing".
      open: ({ id, chapters, lastChapter }: BookSummary) =>
        openBook(id, { chapterId: chapters === 1 ? lastChapter?.id : undefined }),
      continueWriting: ({ id, lastChapter }: BookSummary) => openBook(id, { chapterId: lastChapter?.id }),
      openCharacters: ({ id }: BookSummary) => openCharacters(id),
      openDetails: ({ id }: BookSummary) => show({ name: 'details', bookId: id }),
      openSeries: ({ id }: BookSummary) => show({ name: 'series', bookId: id }),
      openExport: ({ id }: BookSummary) => show({ name: 'export', bookId: id }),
      replaceManuscript: (book: BookSummary) => show({ name: 'replace', book }),
      togglePin: ({ id, pinned }: BookSummary) => change(ipcInvoke('book:pin', id, !pinned)),
      removeCover: ({ id }: BookSummary) => change(ipcInvoke('book:removeCover', id)),
      /** Without a picture the main process asks for one. */
      async setCover({ id, title }: BookSummary, picture?: string) {
        try {
          const answer = await ipcInvoke('book:setCover', id, picture);
          if ('canceled' in answer && answer.canceled) return;
          toast(`Cover updated for "${title}".`, { kind: 'success' });
          await refresh();
        } catch (error) {
          bookActions.showError(error);
        }
      },
      dropCover(book: BookSummary, picture?: string) {
        if (picture) return this.setCover(book, picture);
        return toast('Drop a JPEG or PNG image to use it as the cover.');
      },
    };
  }, [bookActions, openBook, openCharacters, refresh, show, toast]);
}
