import { registerFlush, settlesInTime, type Unsaved } from '../../app/flush.ts';
import type { UnsavedText } from './unsavedText.ts';

/** A chapter that was left while its text could not be saved. The window has the text until it can. */
export interface LeftChapter {
  md: string;
  /** The text on disk that it was based on. */
  base: string;
  unsaved: UnsavedText;
  /** Tries once more and answers whether it is saved now; none for a text that the disk's own stands against. */
  save?: (() => Promise<boolean>) | undefined;
}

const RETRY_MS = 10_000;
const left = new Map<string, LeftChapter>();
const keyOf = (bookId: string, chapterId: string) => `${bookId}:${chapterId}`;

export function holdLeftChapter(bookId: string, chapterId: string, chapter: LeftChapter): void {
  left.set(keyOf(bookId, chapterId), chapter);
}

/** What the window has of a chapter that opens again: its editor goes on with that text. */
export const leftChapter = (bookId: string, chapterId: string): LeftChapter | undefined =>
  left.get(keyOf(bookId, chapterId));

/** The chapter is open again: its editor answers for the text from here on. */
export const releaseLeftChapter = (bookId: string, chapterId: string): boolean => left.delete(keyOf(bookId, chapterId));

async function saveLeft(): Promise<void> {
  for (const [key, chapter] of [...left]) if ((await chapter.save?.()) && left.get(key) === chapter) left.delete(key);
}

let trying: Promise<void> | undefined;

/** A disk that still owes an answer is not asked once more. */
function tryAgain(): Promise<void> {
  trying ??= saveLeft().finally(() => {
    trying = undefined;
  });
  return trying;
}

/** Saves what can be saved by now, and answers the rest. */
async function flushLeft(): Promise<Unsaved[]> {
  await settlesInTime(tryAgain());
  const unsaved = [...left.values()].map(async (chapter) => {
    await chapter.unsaved.keepUnsavedText(chapter.md, chapter.save ? 'failed' : 'conflict');
    return chapter.unsaved.report(chapter.md);
  });
  return Promise.all(unsaved);
}

/** For the life of the window: a chapter can be left long after its book. */
export function keepTryingLeftChapters(): void {
  registerFlush(flushLeft);
  setInterval(() => void tryAgain(), RETRY_MS);
}
