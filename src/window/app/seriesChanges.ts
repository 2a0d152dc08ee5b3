/** Tells the window that a series is another one: its books, their order, or what they share. */

const CHANGED = 'marrowleaf:series';

export const tellSeriesChanged = (): void => void window.dispatchEvent(new Event(CHANGED));

/** Answers how to stop listening. */
export function onSeriesChange(listener: () => void): () => void {
  window.addEventListener(CHANGED, listener);
  return () => window.removeEventListener(CHANGED, listener);
}
