import { useEffect } from 'react';
import type { ChapterSaving } from './chapterSaving.ts';

/**
 * Saves when the writer turns to another window. They may be about to shut the computer down, and Windows ends the
 * program then without a word.
 */
export function useSaveOnTurning(saving: ChapterSaving | undefined): void {
  useEffect(() => {
    const save = () => void saving?.saveChapter();
    window.addEventListener('blur', save);
    return () => window.removeEventListener('blur', save);
  }, [saving]);
}
