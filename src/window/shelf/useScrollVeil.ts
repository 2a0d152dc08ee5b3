import { type RefObject, useEffect } from 'react';

/** Scrolling has ended when nothing has moved for so long: shorter than it takes to aim and click. */
const REST = 80;

/**
 * A veil that holds off the pointer while the page scrolls. What glides by does not light up then: lighting each card in
 * turn takes as long as all the rest of the scrolling. The pointer counts again when it moves, or when all is at rest.
 */
export function useScrollVeil(veil: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    let ending: ReturnType<typeof setTimeout> | undefined;
    const set = (pointerEvents: string) => {
      if (veil.current) veil.current.style.pointerEvents = pointerEvents;
    };
    const rest = () => {
      clearTimeout(ending);
      ending = undefined;
      set('');
    };
    const scroll = () => {
      if (!ending) set('auto');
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
  }, [veil]);
}
