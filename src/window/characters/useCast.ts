import { useCallback, useEffect, useRef, useState } from 'react';
import type { CastList, CastMember } from '../../shared/characters/answers.ts';
import { isSameSet } from '../../shared/characters/set.ts';
import { ipcInvoke, messageOf } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';

/** The cast that a book uses, as it was last read; and why it could not be, the last time. */
export function useCast(bookId: string) {
  const [cast, setCast] = useState<CastList>();
  const [problem, setProblem] = useState('');
  const showError = useShowError();
  const asked = useRef(0);
  const shown = useRef(cast);
  shown.current = cast;

  /** Answers the cast; nothing when it could not be read, or was asked for again meanwhile. */
  const reload = useCallback(async (): Promise<CastList | undefined> => {
    const request = ++asked.current;
    try {
      const read = await ipcInvoke('characters:set', await ipcInvoke('characters:scope', bookId));
      if (request !== asked.current) return undefined;
      setProblem('');
      // The same set keeps its scope, and the open page stays as it is.
      setCast((now) => (now && isSameSet(now.scope, read.scope) ? { ...read, scope: now.scope } : read));
      return read;
    } catch (error) {
      if (request !== asked.current) return undefined;
      setProblem(messageOf(error));
      if (shown.current) showError(error);
      return undefined;
    }
  }, [bookId, showError]);

  useEffect(() => {
    void reload();
    return () => void asked.current++;
  }, [reload]);

  /** Takes in what a saved entry says of its person. The list is drawn anew only when that is something else. */
  const noteSaved = useCallback(
    (id: string, said: Partial<CastMember>) => {
      // Another program had taken the entry away.
      if (!shown.current?.characters.some((character) => character.id === id)) return void reload();
      setCast((now) => {
        const person = now?.characters.find((character) => character.id === id);
        if (!now || !person || JSON.stringify({ ...person, ...said }) === JSON.stringify(person)) return now;
        return { ...now, characters: now.characters.map((one) => (one === person ? { ...one, ...said } : one)) };
      });
    },
    [reload],
  );

  return { cast, problem, reload, noteSaved };
}
