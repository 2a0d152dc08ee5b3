import { trackSave } from '../../app/flush.ts';

/** The last saves of chapters that no editor holds any more, by "book:chapter". */
const lastSaves = new Map<string, Promise<unknown>>();

/** Settles once the last edits of a chapter that was left are on disk or kept elsewhere. Wait for it before reading. */
export async function chapterLeft(bookId: string, chapterId: string): Promise<void> {
  await lastSaves.get(`${bookId}:${chapterId}`);
}

/** Has `chapterLeft`, and whoever closes the window, wait for a save that never fails; answers that very save. */
export function noteLastSave<Save extends Promise<unknown>>(bookId: string, chapterId: string, save: Save): Save {
  const key = `${bookId}:${chapterId}`;
  lastSaves.set(key, save);
  void save.then(() => {
    if (lastSaves.get(key) === save) lastSaves.delete(key);
  });
  return trackSave(save);
}
