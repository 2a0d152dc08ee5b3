import type { BookList, BookSummary } from '../../shared/library/types.ts';
import { useApp } from '../app/context.ts';
import { screens } from '../app/screens.ts';
import { NewBookDialog } from './NewBookDialog.tsx';
import { latestAuthor } from './shelfList.ts';

/** The dialog that the bookshelf shows. A series dialog without a book is about the whole bookshelf. */
export type ShelfDialog =
  | { name: 'newBook' | 'import' }
  | { name: 'replace'; book: BookSummary }
  | { name: 'details' | 'export'; bookId: string }
  | { name: 'series'; bookId?: string };

interface ShelfDialogsProps {
  dialog: ShelfDialog;
  /** None while the bookshelf cannot be reached: a dialog stays with all that was typed in it. */
  list: BookList | undefined;
  refresh: () => Promise<void>;
  onClose: () => void;
}

export function ShelfDialogs({ dialog, list, refresh, onClose }: ShelfDialogsProps) {
  const { openBook } = useApp();
  const { ImportDialog, ReplaceManuscriptDialog, BookDetailsDialog, SeriesDialog, ExportDialog } = screens;
  const closeAndRefresh = () => {
    onClose();
    return refresh();
  };
  switch (dialog.name) {
    case 'newBook':
      return (
        <NewBookDialog
          defaultAuthor={list && latestAuthor(list)}
          onClose={onClose}
          onCreated={({ id }) => {
            onClose();
            openBook(id);
          }}
        />
      );
    case 'import':
      return (
        <ImportDialog
          onClose={onClose}
          onImported={({ id }) => {
            void closeAndRefresh();
            openBook(id);
          }}
        />
      );
    case 'replace':
      return <ReplaceManuscriptDialog book={dialog.book} onClose={onClose} onReplaced={closeAndRefresh} />;
    case 'details':
      return <BookDetailsDialog bookId={dialog.bookId} onSaved={refresh} onClose={onClose} />;
    case 'series':
      return <SeriesDialog bookId={dialog.bookId} onChanged={refresh} onClose={onClose} />;
    case 'export':
      return <ExportDialog bookId={dialog.bookId} onClose={onClose} />;
  }
}
