import { createContext, useContext } from 'react';
import type { ChapterEditorProps } from './chapterEditorProps.ts';
import type { ShownCounts } from './counts.ts';
import type { OpenChapter } from './openChapter.ts';

/** What the parts of a chapter's screen work on. */
export interface ChapterContext extends OpenChapter, Omit<ChapterEditorProps, 'ref'> {
  counts: ShownCounts;
}

export const ChapterContextValue = createContext<ChapterContext | undefined>(undefined);

/** The chapter on the screen. */
export function useChapter(): ChapterContext {
  return useContext(ChapterContextValue)!;
}
