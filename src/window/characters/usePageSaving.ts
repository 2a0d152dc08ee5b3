import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import { registerFlush, trackSave } from '../app/flush.ts';
import { ipcInvoke } from '../app/request.ts';
import { useToast } from '../kit/toast.ts';
import { useLatest } from '../kit/useLatest.ts';
import { keepPlace } from './keepPlace.ts';
import { PageSaving } from './pageSaving.ts';

type PageOptions<Answer> = ConstructorParameters<typeof PageSaving<Answer>>[0];

interface Options<Answer> extends Omit<PageOptions<Answer>, 'request' | 'toast' | 'copyText'> {
  /** Counts how often another program may have changed the file. */
  revision: number;
  read: () => Promise<string>;
  /** The page took the text of another program. */
  onTaken?: (text: string) => void;
}

/** Saves a page as long as it is shown, and once more when it goes. */
export function usePageSaving<Answer>(options: Options<Answer>): PageSaving<Answer> {
  const toast = useToast();
  const latest = useLatest(options);
  const [page] = useState(
    () =>
      new PageSaving<Answer>({
        ...options,
        label: () => latest.current.label(),
        onSaved: (answer, text) => latest.current.onSaved?.(answer, text),
        request: ipcInvoke,
        toast,
        copyText: (text) => navigator.clipboard.writeText(text),
      }),
  );
  useSyncExternalStore(page.subscribe, page.getView);

  useEffect(() => {
    const stopFlushing = registerFlush(page.flush);
    return () => {
      stopFlushing();
      void trackSave(page.flush());
    };
  }, [page]);

  const readAgain = useEffectEvent(async () => {
    if (!page.isClean) return; // the next save meets the file as it is
    const text = await options.read().catch(() => undefined);
    if (text === undefined) return;
    keepPlace(() => {
      if (page.takeFromDisk(text)) latest.current.onTaken?.(text);
    });
  });
  useEffect(() => {
    if (options.revision) void readAgain();
  }, [options.revision]);
  return page;
}
