import { titleWith } from '../../shared/book/folderName.ts';
import type { BookSummary } from '../../shared/library/types.ts';
import { trackSave } from '../app/flush.ts';
import type { IpcError, ipcInvoke } from '../app/request.ts';
import type { DialogService } from '../kit/dialogService.ts';
import type { Toast } from '../kit/toast.ts';
import { isTitleTaken, titleFault } from './bookTitle.ts';

interface Tools {
  request: typeof ipcInvoke;
  dialogs: Pick<DialogService, 'confirm' | 'prompt'>;
  toast: Toast;
  showError: (error: unknown) => void;
  /** Whether cloud sync is on. */
  isSynced: () => boolean;
  /** Told after everything that may have changed the bookshelf's list. */
  onChanged?: ((result?: unknown) => void) | undefined;
}

type Book = Pick<BookSummary, 'id' | 'title'>;

export type BookActions = ReturnType<typeof bookActions>;

/** How many names for a copy are tried before one is proposed unseen. */
const COPY_NAMES = 48;

/** What can be done to a book on the bookshelf: each asks the writer, sends one request and says how it went. */
export function bookActions({ request, dialogs, toast, showError, isSynced, onChanged }: Tools) {
  const run = async <Result>(operation: Promise<Result>, success?: string): Promise<Result | undefined> => {
    try {
      const result = await operation;
      if (success) toast(success, { kind: 'success' });
      onChanged?.(result);
      return result;
    } catch (error) {
      showError(error);
      return undefined;
    }
  };

  const titleValidator = (excludeId?: string) => async (title: string) => {
    const fault = titleFault(title);
    if (fault) return fault;
    return (await isTitleTaken(request, title, excludeId))
      ? `A book named "${title}" is already on the bookshelf.`
      : '';
  };

  /** "Title (Copy)", or the first "Title (Copy 2)" and so on that is free. */
  const copyName = async (title: string) => {
    for (let copy = 1; copy <= COPY_NAMES; copy++) {
      const name = titleWith(title, ` (Copy${copy > 1 ? ` ${copy}` : ''})`);
      if (!(await isTitleTaken(request, name))) return name;
    }
    return titleWith(title, ` (Copy ${COPY_NAMES + 1})`);
  };

  return {
    titleValidator,
    showError,

    async rename({ id, title }: Book) {
      const name = await dialogs.prompt({
        title: 'Rename book',
        label: 'Book title',
        value: title,
        confirmLabel: 'Rename',
        validate: titleValidator(id),
      });
      if (!name || name === title) return undefined;
      const renaming = trackSave(request('book:rename', id, name), 'Renaming the book…'); // and its whole cast
      return run(renaming, `Renamed to "${name}".`);
    },

    async clone({ id, title }: Book) {
      try {
        const name = await dialogs.prompt({
          title: 'Clone book',
          message: 'A complete copy of the book and all its chapters will be created.',
          label: 'Title for the copy',
          value: await copyName(title),
          confirmLabel: 'Clone',
          validate: titleValidator(),
        });
        if (!name) return undefined;
        return run(trackSave(request('book:clone', id, name), 'Copying the book…'), `Created "${name}".`);
      } catch (error) {
        return showError(error); // the bookshelf could not be asked for a free name
      }
    },

    async archive({ id, title }: Book) {
      const sure = await dialogs.confirm({
        title: 'Archive book?',
        message: `"${title}" will move to the Archive. You can restore it to the bookshelf at any time.`,
        confirmLabel: 'Archive',
      });
      return sure ? run(request('book:archive', id), `"${title}" was archived.`) : undefined;
    },

    async restore({ id, title }: Book) {
      try {
        await request('book:restore', id);
        toast(`"${title}" is back on the bookshelf.`, { kind: 'success' });
        return onChanged?.();
      } catch (error) {
        if ((error as IpcError).code !== 'EXISTS') return showError(error);
      }
      const name = await dialogs.prompt({
        title: 'Restore with a new name',
        message: `A book named "${title}" is already on the bookshelf. Choose a different name for the restored book.`,
        label: 'Book title',
        value: titleWith(title, ' (Restored)'),
        confirmLabel: 'Restore',
        validate: titleValidator(id),
      });
      return name ? run(request('book:restore', id, name), `"${name}" is back on the bookshelf.`) : undefined;
    },

    /** `folder` tells the book from another one with its title. */
    async remove({ id, title }: Book, folder?: string) {
      const everywhere = isSynced() ? ' Cloud sync deletes it on your other computers, too.' : '';
      const sure = await dialogs.confirm({
        title: 'Delete book?',
        message: `Delete "${title}"${folder ? ` in the folder "${folder}"` : ''} and all of its chapters?\n\nThe book folder will be moved to the Windows Recycle Bin, so it can still be recovered from there.${everywhere}`,
        confirmLabel: 'Delete book',
        danger: true,
      });
      const isDeleted = sure && (await run(request('book:delete', id)));
      if (isDeleted) toast(`"${title}" was moved to the Recycle Bin.`, { kind: 'success' });
      return isDeleted;
    },

    showFolder: ({ id }: Book) => run(request('library:openFolder', id)),
  };
}
