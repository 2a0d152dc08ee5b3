/** How long the name of a book's folder can be, which follows from the book's title. */
export const LONGEST_NAME = 120;
/** Linux takes 255 bytes, of which a letter can need three. The name of an unsaved text adds 40 to that of its book. */
export const MOST_BYTES = 200;

const isTooLong = (name: string): boolean =>
  name.length > LONGEST_NAME || new TextEncoder().encode(name).length > MOST_BYTES;

/** A title with an addition that its folder's name has room for: what is cut off there would not tell two books apart. */
export function titleWith(title: string, addition: string): string {
  if (!isTooLong(title + addition)) return title + addition;
  const letters = [...new Intl.Segmenter().segment(title.slice(0, LONGEST_NAME))].map(({ segment }) => segment);
  const cut = () => `${letters.join('').trimEnd()}…${addition}`;
  while (letters.length && isTooLong(cut())) letters.pop();
  return cut();
}
