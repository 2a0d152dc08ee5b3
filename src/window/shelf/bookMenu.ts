import type { BookSummary } from '../../shared/library/types.ts';
import type { MenuItems } from '../kit/Menu.tsx';
import type { ShelfActions } from './useShelfActions.ts';

/** Everything that can be done to a book. `folder` is for one that shares its title with another. */
export function bookMenu(book: BookSummary, folder: string | undefined, actions: ShelfActions): MenuItems {
  const onDelete = () => actions.remove(book, folder);
  const remove = { label: 'Delete…', icon: 'trash', danger: true, onClick: onDelete } as const;
  const showFolder = { label: 'Show in folder', icon: 'folder', onClick: () => actions.showFolder(book) } as const;
  if (book.location === 'archive')
    return [
      { label: 'Restore to bookshelf', icon: 'restore', onClick: () => actions.restore(book) },
      showFolder,
      { separator: true },
      remove,
    ];
  return [
    { label: 'Open', icon: 'book', onClick: () => actions.open(book) },
    { label: book.pinned ? 'Unpin from top' : 'Pin to top', icon: 'pin', onClick: () => actions.togglePin(book) },
    { label: 'Book details…', icon: 'info', onClick: () => actions.openDetails(book) },
    {
      label: 'Characters…',
      icon: 'users',
      onClick: () => actions.openCharacters(book),
    },
    { label: 'Series…', icon: 'layers', onClick: () => actions.openSeries(book) },
    { label: 'Rename…', icon: 'edit', onClick: () => actions.rename(book) },
    { label: 'Clone…', icon: 'copy', onClick: () => actions.clone(book) },
    { label: 'Export…', icon: 'download', onClick: () => actions.openExport(book) },
    {
      label: 'Import and replace manuscript…',
      icon: 'upload',
      onClick: () => actions.replaceManuscript(book),
    },
    {
      label: book.coverRev ? 'Change cover image…' : 'Add cover image…',
      icon: 'image',
      onClick: () => actions.setCover(book),
    },
    !!book.coverRev && { label: 'Remove cover image', icon: 'x', onClick: () => actions.removeCover(book) },
    showFolder,
    { separator: true },
    { label: 'Archive', icon: 'archive', onClick: () => actions.archive(book) },
    remove,
  ];
}
