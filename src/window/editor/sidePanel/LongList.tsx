import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';

/** So many heights of the window are filled with items at first. */
const FIRST_HEIGHTS = 1.5;

interface LongListProps<Item> {
  className: string;
  items: readonly Item[];
  idOf: (item: Item) => string;
  /** About how high an item is, in pixels. */
  itemHeight: number;
  /** The writer was led to this one, so it is drawn wherever it stands. */
  activeId?: string | undefined;
  children: (item: Item) => ReactNode;
}

/**
 * A list that grows as the writer scrolls to its end: what is drawn costs the browser a little with every key in the text,
 * in sight or not. The scroll bar knows its whole length.
 */
export function LongList<Item>({ className, items, idOf, itemHeight, activeId, children }: LongListProps<Item>) {
  const [reached, setReached] = useState(() => Math.ceil((FIRST_HEIGHTS * innerHeight) / itemHeight));
  // What was drawn stays, even when others come before it: the writer may be writing in it.
  const drawn = useRef<ReadonlySet<string>>(new Set());
  const lastNeeded = items.findLastIndex((item) => idOf(item) === activeId || drawn.current.has(idOf(item)));
  const count = Math.max(reached, lastNeeded + 1);
  const shown = items.slice(0, count);
  useLayoutEffect(() => {
    drawn.current = new Set(shown.map(idOf));
  });

  const rest = useRef<HTMLDivElement>(null);
  const left = items.length - shown.length;
  useEffect(() => {
    const place = rest.current;
    if (!place) return;
    const grow = ([entry]: IntersectionObserverEntry[]) => {
      const { isIntersecting, rootBounds, boundingClientRect } = entry!;
      if (!isIntersecting) return;
      const missing = rootBounds!.bottom - boundingClientRect.top + rootBounds!.height;
      setReached(count + Math.ceil(missing / itemHeight));
    };
    const observer = new IntersectionObserver(grow, { root: place.closest('.side-body'), rootMargin: '25%' });
    observer.observe(place);
    return () => observer.disconnect();
  }, [count, left > 0]);

  return (
    <div className={className}>
      {shown.map(children)}
      {left > 0 && <div ref={rest} style={{ height: left * itemHeight }} />}
    </div>
  );
}
