import type { Editor } from '@tiptap/core';
import { useEffect } from 'react';
import { isModalOpen } from '../kit/modals.ts';

/**
 * What is typed while nothing has the focus stands on the page: a notice that went, or a press beside the text, may have
 * taken the focus away.
 */
export function useStrayKeys(editor: Editor | undefined): void {
  useEffect(() => {
    const take = (event: KeyboardEvent) => {
      const isTyped = event.key.length === 1 || event.key === 'Enter';
      const isCommand = (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph');
      if (!isTyped || isCommand || event.defaultPrevented || document.activeElement !== document.body) return;
      if (!isModalOpen()) editor?.view.focus(); // before the key types anything
    };
    window.addEventListener('keydown', take);
    return () => window.removeEventListener('keydown', take);
  }, [editor]);
}
