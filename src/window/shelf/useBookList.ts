import { useCallback, useEffect, useRef, useState } from 'react';
import type { BookList } from '../../shared/library/types.ts';
import { IpcError, ipcInvoke } from '../app/request.ts';
import { useIpcEvent } from '../app/useIpcEvent.ts';
import { useShowError } from '../app/useShowError.ts';

/** Milliseconds until a bookshelf on which a book is still arriving is looked at again. */
const ARRIVAL_LOOK = 30_000;

interface ListedBooks {
  /** Absent until the first answer, and while the bookshelf cannot be reached. */
  list: BookList | undefined;
  isAway: boolean;
  refresh: () => Promise<void>;
}

/** The bookshelf's list, kept up to date. */
export function useBookList(libraryPath: string): ListedBooks {
  const showError = useShowError();
  const [list, setList] = useState<BookList>();
  const [isAway, setAway] = useState(false);
  const newest = useRef(0);

  const refresh = useCallback(async () => {
    const request = ++newest.current;
    try {
      const answer = await ipcInvoke('library:list');
      if (request !== newest.current) return; // a late answer never replaces a newer one
      setList(answer);
      setAway(false);
    } catch (error) {
      if (!(error instanceof IpcError && error.code === 'SHELF_MISSING')) return showError(error);
      if (request !== newest.current) return;
      setList(undefined);
      setAway(true);
    }
  }, [showError]);

  useEffect(() => void refresh(), [refresh, libraryPath]);
  useIpcEvent('library:changed', () => void refresh());
  useEffect(() => {
    // Nothing tells that a book has stopped to arrive.
    if (!list || ![...list.active, ...list.archived].some((book) => book.broken && book.isArriving)) return;
    const timer = setTimeout(refresh, ARRIVAL_LOOK);
    return () => clearTimeout(timer);
  }, [list, refresh]);
  return { list, isAway, refresh };
}
