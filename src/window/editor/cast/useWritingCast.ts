import { useEffect, useSyncExternalStore } from 'react';
import { ipcOn } from '../../app/request.ts';
import { onSeriesChange } from '../../app/seriesChanges.ts';
import type { BookSession } from '../bookSession.ts';
import type { LoadedCast } from './bookCast.ts';

/** The cast of the open book; null until it is read. With `load`, it is read, and again whenever it may be another one. */
export function useWritingCast(book: BookSession, load = true): LoadedCast | null {
  const { cast } = book;
  const title = useSyncExternalStore(book.subscribe, () => book.getView().book?.manifest.title);
  useEffect(() => {
    if (load) void cast.reload();
  }, [cast, load, title]); // the sections about the book stand under its title
  useEffect(() => {
    if (!load) return;
    const stops = [ipcOn('characters:changed', cast.takeChange), onSeriesChange(() => cast.takeChange({}))];
    return () => {
      for (const stop of stops) stop();
      cast.close();
    };
  }, [cast, load]);
  return useSyncExternalStore(cast.subscribe, cast.getView).cast;
}
