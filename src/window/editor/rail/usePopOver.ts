import { type RefObject, useCallback, useEffect, useState } from 'react';
import { useEscape } from '../../kit/escape.ts';
import { currentButton, showInRail } from './railKeys.ts';

interface Parts {
  rail: RefObject<HTMLElement | null>;
  toggle: RefObject<HTMLElement | null>;
  body: RefObject<HTMLElement | null>;
}

/** The chapters over the page, where the window is too narrow to show them beside it. They close when one is picked. */
export function usePopOver({ rail, toggle, body }: Parts, chapterId: string | undefined) {
  const [opened, setOpened] = useState<{ over: string | undefined }>();
  const isOpen = !!opened && opened.over === chapterId;
  const close = useCallback(() => setOpened(undefined), []);
  useEscape(isOpen, () => {
    close();
    toggle.current?.focus();
  });

  useEffect(() => {
    if (!isOpen) return;
    const frame = requestAnimationFrame(() => {
      const current = currentButton(body.current!);
      current?.focus({ preventScroll: true });
      showInRail(current); // while the chapters were folded away, they could not scroll
    });
    const pressed = ({ target }: MouseEvent) => {
      const isInside = target instanceof Element && (rail.current?.contains(target) || target.closest('[role="menu"]'));
      if (!isInside) close();
    };
    window.addEventListener('mousedown', pressed, true);
    window.addEventListener('resize', close);
    return () => {
      cancelAnimationFrame(frame);
      window.removeEventListener('mousedown', pressed, true);
      window.removeEventListener('resize', close);
    };
  }, [isOpen, rail, body, close]);

  return { isOpen, close, toggle: () => setOpened(isOpen ? undefined : { over: chapterId }) };
}
