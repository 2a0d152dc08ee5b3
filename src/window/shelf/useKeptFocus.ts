import { useEffect, useRef } from 'react';
import type { BookList } from '../../shared/library/types.ts';

const cardsShown = () => [...document.querySelectorAll<HTMLElement>('.hero, .book-card:not([hidden], .new-book)')];

/**
 * The focus stays with its book, wherever that goes on the shelf. When the book leaves it, the one that takes its place
 * gets the focus.
 */
export function useKeptFocus(list: BookList | undefined): void {
  const held = useRef<{ control: HTMLElement; book: string | undefined; place: number }>(undefined);
  useEffect(() => {
    const note = ({ target }: FocusEvent) => {
      const control = target as HTMLElement;
      const cards = cardsShown();
      const place = cards.findIndex((card) => card.contains(control));
      held.current = place < 0 ? undefined : { control, book: cards[place]!.dataset.book, place };
    };
    const forget = () => {
      held.current = undefined; // a press gives the focus to something else, or to nothing
    };
    addEventListener('focusin', note);
    addEventListener('mousedown', forget, true);
    return () => {
      removeEventListener('focusin', note);
      removeEventListener('mousedown', forget, true);
    };
  }, []);

  // A new list is when a book can have moved or left. The browser takes the focus from what is moved, too.
  useEffect(() => {
    if (!held.current || document.activeElement !== document.body) return;
    const { control, book, place } = held.current;
    if (control.isConnected) return control.focus({ preventScroll: true });
    const cards = cardsShown();
    const next = cards.find((card) => card.dataset.book === book) ?? cards[place] ?? cards.at(-1);
    const target = next
      ? [...next.querySelectorAll('button')].at(-1)
      : document.querySelector<HTMLElement>('[aria-selected="true"]');
    target?.focus({ preventScroll: true });
  }, [list]);
}
