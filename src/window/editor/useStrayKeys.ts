import type { Editor } from '@tiptap/core';
import { useEffect } from 'react';
import { isModalOpen } from '../kit/modals.ts';

/** Whether a key writes something, and is no command. */
export function isTyping(event: KeyboardEvent): boolean {
  const isCommand = (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph');
  return (event.key.length === 1 || event.key === 'Enter') && !isCommand;
}

/**
 * What is typed while nothing has the focus stands on the page: a notice that went, or a press beside the text, may have
 * taken the focus away.
 */
export function useStrayKeys(editor: Editor | undefined): void {
  useEffect(() => {
    const take = (event: KeyboardEvent) => {
      if (!isTyping(event) || event.defaultPrevented || document.activeElement !== document.body) return;
      if (!isModalOpen()) editor?.view.focus(); // before the key types anything
    };
    window.addEventListener('keydown', take);
    return () => window.removeEventListener('keydown', take);
  }, [editor]);
}
