import { useEffect, useRef } from 'react';
import type { BookList } from '../../shared/library/types.ts';

const cardsShown = () => [...document.querySelectorAll('.hero, .book-card:not([hidden], .new-book)')];

/** When the book that has the focus leaves the shelf, the menu of the one that takes its place gets it. */
export function useKeptFocus(list: BookList | undefined): void {
  const held = useRef<{ card: Element; place: number }>(undefined);
  useEffect(() => {
    const note = ({ target }: FocusEvent) => {
      const cards = cardsShown();
      const place = cards.findIndex((card) => card.contains(target as Element));
      held.current = place < 0 ? undefined : { card: cards[place]!, place };
    };
    addEventListener('focusin', note);
    return () => removeEventListener('focusin', note);
  }, []);

  // A new list is when a book can have left.
  useEffect(() => {
    if (!held.current || held.current.card.isConnected || document.activeElement !== document.body) return;
    const cards = cardsShown();
    const next = cards[held.current.place] ?? cards.at(-1);
    const target = next
      ? [...next.querySelectorAll('button')].at(-1)
      : document.querySelector<HTMLElement>('[aria-selected="true"]');
    target?.focus({ preventScroll: true });
  }, [list]);
}
