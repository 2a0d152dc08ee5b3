import { type RefObject, useEffect, useLayoutEffect } from 'react';

/** In screens: how far beyond the visible part cards are drawn, and after how much scrolling that is seen to again. */
const BEYOND = 0.75;
const STEP = 0.4;

/**
 * Leaves out the covers and buttons of the cards far from the visible part. While a page scrolls, the browser paints
 * thousands of pixels beyond its edges over and over, and hundreds of whole cards take longer than a frame. Their places
 * stay as they are.
 */
export function useDrawnCards(shelf: RefObject<HTMLElement | null>): void {
  const draw = () => {
    const cards = [...(shelf.current?.querySelectorAll<HTMLElement>('.book-card') ?? [])];
    const isFar = cards.map((card) => {
      const { top, bottom } = card.getBoundingClientRect();
      // What the filter leaves out comes back without its content, which is then made for the few cards near enough.
      const isOff = card.hidden || bottom < -BEYOND * innerHeight || top > (1 + BEYOND) * innerHeight;
      return isOff && !card.contains(document.activeElement);
    });
    for (const [at, card] of cards.entries()) card.style.setProperty('--drawn', isFar[at] ? 'hidden' : 'visible');
  };
  useLayoutEffect(draw); // the filter and every new list move the cards
  useEffect(() => {
    let drawnAt = scrollY;
    const scroll = () => {
      if (Math.abs(scrollY - drawnAt) < STEP * innerHeight) return;
      drawnAt = scrollY;
      draw();
    };
    addEventListener('scroll', scroll);
    addEventListener('resize', draw);
    return () => {
      removeEventListener('scroll', scroll);
      removeEventListener('resize', draw);
    };
  }, []);
}
