import { useEffect } from 'react';
import { isModalOpen } from '../../kit/modals.ts';
import type { ChapterSaving } from './chapterSaving.ts';

/** Ctrl+S in the title, in a caption and everywhere else on the chapter's screen; the text itself knows it already. */
export function useSaveKey(saving: ChapterSaving | undefined): void {
  useEffect(() => {
    const takeKey = (event: KeyboardEvent) => {
      const isSaveKey = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey && event.key === 's';
      if (!isSaveKey || event.defaultPrevented) return;
      event.preventDefault();
      if (!saving || isModalOpen()) return;
      const field = document.activeElement;
      if (field instanceof HTMLElement) {
        field.blur(); // fields hand over what they hold when they lose the focus
        field.focus({ preventScroll: true });
      }
      void saving.saveChapter(true);
    };
    window.addEventListener('keydown', takeKey);
    return () => window.removeEventListener('keydown', takeKey);
  }, [saving]);
}
