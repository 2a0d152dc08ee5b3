import { type RefObject, useEffect } from 'react';

/** Scrolling has ended when nothing has moved for so long: shorter than it takes to aim and click. */
const REST = 80;

/**
 * What glides by under a resting pointer does not light up: lighting each card in turn takes as long as all the rest of
 * the scrolling. The pointer counts again when it moves, or when the scrolling has ended.
 */
export function useScrollCalm(element: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    let ending: ReturnType<typeof setTimeout> | undefined;
    const set = (pointerEvents: string) => {
      if (element.current) element.current.style.pointerEvents = pointerEvents;
    };
    const rest = () => {
      clearTimeout(ending);
      ending = undefined;
      set('');
    };
    const scroll = () => {
      if (!ending) set('none');
      clearTimeout(ending);
      ending = setTimeout(rest, REST);
    };
    const move = () => ending && rest();
    addEventListener('scroll', scroll);
    addEventListener('pointermove', move);
    return () => {
      removeEventListener('scroll', scroll);
      removeEventListener('pointermove', move);
      clearTimeout(ending);
    };
  }, [element]);
}
