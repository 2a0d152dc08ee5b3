import { useEffect, useState } from 'react';
import { ipcInvoke } from '../../app/request.ts';

/** The people of a book's cast, by id. Nobody as long as they are not read, and in a book without a cast. */
export function useCastNames(bookId: string): ReadonlyMap<string, string> {
  const [names, setNames] = useState<ReadonlyMap<string, string>>(new Map());
  useEffect(() => {
    ipcInvoke('characters:writing', bookId).then(
      ({ characters }) => setNames(new Map(characters.map(({ id, name }) => [id, name]))),
      () => {}, // then there is nothing to compare the text with
    );
  }, [bookId]);
  return names;
}
