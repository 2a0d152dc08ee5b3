/** What is wrong with a book's title before anyone has looked for it on the bookshelf. */
export function titleFault(title: string): string | undefined {
  return /^[_.]/.test(title) ? 'Book names cannot start with "_" or ".".' : undefined;
}
