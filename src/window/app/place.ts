import type { AppView } from './context.ts';

// A page that crashed, or lost its browser, comes back on the address that it had.

/** What the window shows, as the part of the page's address behind the '#'. */
export function addressOf(view: AppView): string {
  const parts = Object.entries(view).filter(([part, value]) => value && part !== 'tick');
  return `#${new URLSearchParams(parts.map((part) => part.map(String)))}`;
}

/** The view that an address names; the bookshelf when it names none. */
export function viewAt(address: string): AppView {
  const { name, id, chapterId, title = '', open } = Object.fromEntries(new URLSearchParams(address.slice(1)));
  if (name === 'book' && id) return { name, id, chapterId, tick: 0 };
  if (name === 'characters' && id) return { name, id, title, open, chapterId };
  return { name: 'shelf' };
}

/** Keeps what the window shows in the page's address. It replaces the last one, so that no way leads back to that. */
export const notePlace = (view: AppView): void => location.replace(addressOf(view));
