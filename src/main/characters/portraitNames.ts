export type PortraitFormat = 'jpg' | 'png' | 'webp';

/** `<person>.<ext>`, or `<person>--<book>.<ext>` for how the person looks in one book. */
export const PORTRAIT_RE = /^(.+?)(?:--(.*))?\.(png|jpe?g|webp)$/i;

export interface PortraitName {
  id: string;
  /** The slug of the book's title; null for the main portrait. */
  book: string | null;
  ext: string;
}

export function parsePortrait(name: string): PortraitName | null {
  const [, id, book, ext] = PORTRAIT_RE.exec(name) ?? [];
  return id && ext ? { id, book: book ?? null, ext: ext.toLowerCase() } : null;
}

export const portraitName = (id: string, book: string | null, ext = 'jpg'): string =>
  `${id}${book ? `--${book}` : ''}.${ext}`;
