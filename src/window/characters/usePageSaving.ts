import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import { registerFlush } from '../app/flush.ts';
import { ipcInvoke } from '../app/request.ts';
import { useToast } from '../kit/toast.ts';
import { useLatest } from '../kit/useLatest.ts';
import { keepPlace } from './keepPlace.ts';
import { leavePage, leftPage, releaseLeftPage } from './leftPages.ts';
import { PageSaving } from './pageSaving.ts';

type PageOptions<Answer> = ConstructorParameters<typeof PageSaving<Answer>>[0];

interface Options<Answer> extends Omit<PageOptions<Answer>, 'request' | 'toast' | 'copyText'> {
  /** Names the file among those of all casts. */
  file: string;
  /** Counts how often another program may have changed the file. */
  revision: number;
  /** Answers null when there is no file: the page keeps its text then, and what is typed in it writes the file anew. */
  read: () => Promise<string | null>;
  /** Whether a text may be all of its file. An empty one is none by itself. */
  isWhole?: (text: string) => boolean;
  /** The page took the text of another program. */
  onTaken?: (text: string) => void;
}

/** A file may be seen empty, or half, while another program writes it. What is not whole is shown after so long. */
const WAIT_MS = 3000;

/** Saves a page as long as it is shown, and once more when it goes. */
export function usePageSaving<Answer>(options: Options<Answer>): PageSaving<Answer> {
  const toast = useToast();
  const latest = useLatest(options);
  const { file } = options;
  const [page] = useState(() => {
    const tools = {
      ...options,
      label: () => latest.current.label(),
      onSaved: (answer: Answer, text: string) => latest.current.onSaved?.(answer, text),
      request: ipcInvoke,
      toast,
      copyText: (text: string) => navigator.clipboard.writeText(text),
    };
    const left = leftPage(file) as PageSaving<Answer> | undefined;
    return left?.goOn(tools) ?? new PageSaving<Answer>(tools);
  });
  useSyncExternalStore(page.subscribe, page.getView);

  useEffect(() => {
    const stopFlushing = registerFlush(page.flush);
    releaseLeftPage(file);
    void page.save(); // it may have been left because that failed
    return () => {
      stopFlushing();
      leavePage(file, page);
    };
  }, [page, file]);

  const seen = useRef(0);
  const readAgain = useEffectEvent(async () => {
    const { revision, read, isWhole = (text) => text.trim() !== '' } = options;
    let text = await read().catch(() => null);
    if (text !== null && !isWhole(text)) {
      await new Promise((done) => setTimeout(done, WAIT_MS));
      text = await read().catch(() => null);
    }
    if (text === null || !page.isClean) return; // the next save meets the file as it is
    seen.current = revision;
    if (!page.isNews(text)) return;
    void page.keepReplaced(text);
    keepPlace(() => {
      page.take(text);
      latest.current.onTaken?.(text);
    });
  });
  const { revision } = options;
  const { isClean } = page;
  useEffect(() => {
    if (isClean && revision !== seen.current) void readAgain();
  }, [revision, isClean]);
  return page;
}
