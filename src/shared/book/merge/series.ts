import { same } from '../json.ts';
import { isRecord, listOf, recordOf } from '../values.ts';
import { type Fields, insertBeside, mergeFields, mergeIds, pick, remoteLeads, timeOf } from './threeWay.ts';

type Book = Fields & { id: string };
const booksOf = (series: Fields): Book[] =>
  listOf(series.books).filter((book): book is Book => isRecord(book) && typeof book.id === 'string');
const idOf = ({ id }: Book): string => id;

/** The books of a series in the order of the side that changed it, with what either side added and removed. */
function mergeBooks(base: Book[], local: Book[], remote: Book[], remoteNewer: boolean): Book[] {
  const [was, here, there] = [base, local, remote].map((books) => new Map(books.map((book) => [book.id, book]))) as [
    Map<string, Book>,
    Map<string, Book>,
    Map<string, Book>,
  ];
  const common = (books: Book[]): string[] =>
    books.map(idOf).filter((id) => was.has(id) && here.has(id) && there.has(id));
  const remoteFirst = remoteLeads(common(base), common(local), common(remote), remoteNewer);
  const [first, second] = remoteFirst ? [remote, local] : [local, remote];

  const kept = new Set(mergeIds(base.map(idOf), local.map(idOf), remote.map(idOf)));
  const books = first.filter(({ id }) => kept.has(id));
  for (const book of second.filter(({ id }) => kept.has(id))) {
    if (!books.some(({ id }) => id === book.id)) insertBeside(books, book, second, idOf);
  }
  return books.map((book) => {
    const [mine, theirs] = [here.get(book.id), there.get(book.id)];
    if (!mine || !theirs) return book;
    const title = pick(was.get(book.id)?.title, mine.title, theirs.title, remoteNewer);
    return { ...book, title };
  });
}

/** Merges two versions of a series' record, as their files hold them. */
export function mergeSeries<S extends object>(base: S | null | undefined, local: S, remote: S): S {
  if (same(local, remote)) return local;
  const [was, here, there] = [base ?? {}, local, remote] as [Fields, Fields, Fields];
  const remoteNewer = timeOf(there.modified) > timeOf(here.modified);

  const merged = mergeFields(was, here, there, remoteNewer, [
    'books',
    'formerTitles',
    'profiles',
    'ignoredNames',
    'modified',
  ]);
  // Sharing cannot be turned off again, so it stays on wherever it was turned on.
  for (const flag of ['sharedCharacters', 'sharedDictionary']) {
    if (here[flag] === true || there[flag] === true) merged[flag] = true;
  }

  const lists = (key: string): [unknown[], unknown[], unknown[]] => [
    listOf(was[key]),
    listOf(here[key]),
    listOf(there[key]),
  ];
  const books = mergeBooks(booksOf(was), booksOf(here), booksOf(there), remoteNewer);
  const titles = new Set(books.map(({ title }) => title));
  const [, formerHere, formerThere] = lists('formerTitles');
  return {
    ...merged,
    profiles: mergeFields(recordOf(was.profiles), recordOf(here.profiles), recordOf(there.profiles), remoteNewer),
    ...((here.ignoredNames !== undefined || there.ignoredNames !== undefined) && {
      ignoredNames: mergeIds(...lists('ignoredNames')),
    }),
    books,
    formerTitles: [...new Set([...formerHere, ...formerThere])].filter((title) => !titles.has(title)),
    modified: (remoteNewer ? there : here).modified,
  } as Fields as S;
}
