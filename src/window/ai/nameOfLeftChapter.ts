import type { ToolChapter } from '../editor/chapterTools.ts';

/**
 * What the writer is told of a chapter that they left while a service was at work on it: its name by now. Nothing when they
 * are back in it, and see for themselves, or when it is no longer in the book.
 */
export function nameOfLeftChapter({ session, chapterId }: ToolChapter): string | undefined {
  const label = session.getView().labels.get(chapterId);
  return label && !session.liveEditor(chapterId) ? label.heading || 'this chapter' : undefined;
}
