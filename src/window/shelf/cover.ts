/** The order decides which book gets which colour. */
const COVER_COLORS = [
  '#2f4858',
  '#7a3e48',
  '#3d5a40',
  '#4f4373',
  '#8a5a2b',
  '#2b5f75',
  '#6b2d5c',
  '#455a64',
  '#6d5f2f',
  '#30475e',
  '#7b4b2a',
  '#38635a',
] as const;

/** The colour of a generated cover: always the same for the same key, which is the book's id or else its title. */
export function coverColor(key: string): string {
  let hash = 0;
  for (const character of key) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0;
  return COVER_COLORS[hash % COVER_COLORS.length]!;
}

/** In pixels: three times the tallest cover that is shown, for the finest displays. */
const HEIGHT = 600;

/** The address under which the window loads a book's cover; a new revision is another address. */
export const coverAddress = (id: string, rev: number): string =>
  `bookcover://book/${encodeURIComponent(id)}/${rev}?height=${HEIGHT}`;
