import { useCallback, useEffect, useRef, useState } from 'react';
import type { BookList } from '../../shared/library/types.ts';
import { ipcInvoke } from '../app/request.ts';
import { useIpcEvent } from '../app/useIpcEvent.ts';
import { useShowError } from '../app/useShowError.ts';

/** The bookshelf's list, kept up to date. It is absent until the first answer. */
export function useBookList(libraryPath: string): { list: BookList | undefined; refresh: () => Promise<void> } {
  const showError = useShowError();
  const [list, setList] = useState<BookList>();
  const newest = useRef(0);

  const refresh = useCallback(async () => {
    const request = ++newest.current;
    try {
      const answer = await ipcInvoke('library:list');
      if (request === newest.current) setList(answer); // a late answer never replaces a newer one
    } catch (error) {
      showError(error);
    }
  }, [showError]);

  useEffect(() => void refresh(), [refresh, libraryPath]);
  useIpcEvent('library:changed', () => void refresh());
  return { list, refresh };
}
