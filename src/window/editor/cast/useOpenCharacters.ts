import { textOf } from '../../../shared/book/values.ts';
import { useApp } from '../../app/context.ts';
import { useChapter } from '../chapterContext.ts';

/** Leads to the Characters screen, and to somebody's entry there, once the chapter is saved. */
export function useOpenCharacters(): (id?: string) => Promise<void> {
  const app = useApp();
  const { session, bookId, bookTitle } = useChapter();
  return async (id) => {
    await session.flushBook();
    app.openCharacters(bookId, { title: textOf(bookTitle), ...(id && { open: id }) });
  };
}
