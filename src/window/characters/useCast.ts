import { useCallback, useEffect, useRef, useState } from 'react';
import type { CastList, CastMember, CharactersChange } from '../../shared/characters/answers.ts';
import { parsePortrait } from '../../shared/characters/portraits.ts';
import { isSameSet, SERIES_FILE } from '../../shared/characters/set.ts';
import { validateSet } from '../../shared/characters/validate.ts';
import { ipcInvoke, messageOf } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';

/** Milliseconds that a change waits for others: an agent writes one entry after the other. */
const PAUSE = 300;

/** Changes of other programs that are not read yet. */
interface News {
  people: Set<string>;
  isWhole: boolean;
  read: Promise<CastList | undefined>;
}

/** The person whose entry or portrait a file of a cast is; nothing for a notes page. */
function personOf(file: string): string | undefined {
  const name = /^characters\/(.+)$/i.exec(file)?.[1] ?? '';
  return parsePortrait(name)?.id ?? /^(.+)\.md$/i.exec(name)?.[1];
}

/** A cast after some of its people were read again. `found` are those who are there. */
function withPeople(cast: CastList, read: ReadonlySet<string>, found: CastMember[]): CastList {
  const others = cast.characters.filter(({ id }) => !read.has(id));
  const characters = [...others, ...found].sort((a, b) => (a.id < b.id ? -1 : 1));
  return { ...cast, characters, warnings: validateSet(characters) };
}

/** The cast that a book uses, as it was last read; and why it could not be, the last time. */
export function useCast(bookId: string) {
  const [cast, setCast] = useState<CastList>();
  const [problem, setProblem] = useState('');
  const showError = useShowError();
  const asked = useRef(0);
  const shown = useRef(cast);
  shown.current = cast;

  const loading = useRef<Promise<unknown>>(undefined);
  const news = useRef<News>(undefined);

  const load = useCallback(async (): Promise<CastList | undefined> => {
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

  /** Answers the cast; nothing when it could not be read, or was asked for again meanwhile. */
  const reload = useCallback((): Promise<CastList | undefined> => {
    const read = load();
    loading.current = read;
    return read;
  }, [load]);

  const readNews = useCallback(async (): Promise<CastList | undefined> => {
    await loading.current; // it may have begun before the change
    const { people, isWhole } = news.current!;
    news.current = undefined;
    const before = shown.current;
    if (isWhole || !before) return reload();
    const found = await ipcInvoke('characters:members', before.scope, [...people]).catch(() => undefined);
    if (!found) return reload(); // which tells why
    const { current } = shown;
    if (current?.scope !== before.scope) return undefined;
    const now = withPeople(current, people, found);
    shown.current = now;
    setCast(now);
    return now;
  }, [reload]);

  /** Reads again what another program has changed: a few people alone where it can be. It answers as `reload` does. */
  const takeChange = useCallback(
    ({ scope, files }: CharactersChange): Promise<CastList | undefined> => {
      const pause = () => new Promise((resolve) => setTimeout(resolve, PAUSE));
      news.current ??= { people: new Set(), isWhole: false, read: pause().then(readNews) };
      const now = shown.current;
      if (!now || files.includes(SERIES_FILE))
        news.current.isWhole = true; // the book may use another cast
      else if (isSameSet(scope, now.scope)) for (const id of files.map(personOf)) if (id) news.current.people.add(id);
      return news.current.read;
    },
    [readNews],
  );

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

  return { cast, problem, reload, takeChange, noteSaved };
}
