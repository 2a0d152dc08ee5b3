import { Viewed } from '../../kit/viewed.ts';
import type { OtherMatches } from './otherTexts.ts';
import { type SearchOptions, type Snippet, sameSearchOptions } from './pattern.ts';

type SearchScope = 'chapter' | 'book';

/** What a search found in one chapter, and a few of its matches. */
interface ChapterResult {
  id: string;
  label: string;
  count: number;
  snips: readonly Snippet[];
  unkept: boolean;
}

/** What a search of the whole book found. */
export interface BookSearchResults {
  /** Every chapter: one without a match may get some while the writer types. */
  results: readonly ChapterResult[];
  /** Matches that are in none of the chapters' texts. */
  elsewhere: OtherMatches;
  /** Every chapter in reading order. */
  order: readonly string[];
  /** The names of chapters that could not be read. */
  unread: readonly string[];
}

/** The find bar, which goes along from chapter to chapter. */
export interface FindState extends SearchOptions {
  open: boolean;
  mode: 'find' | 'replace';
  query: string;
  replace: string;
  /** The words that were put into the text last. */
  replacedWith?: string;
  scope: SearchScope;
  /** The last search that was run. */
  searched: { query: string; opts: SearchOptions; scope: SearchScope } | null;
  book: BookSearchResults | null;
  /** A match to go to in a chapter that is on its way. */
  pending: { chapterId: string; pick: 'first' | 'last' } | null;
  /** The whole book is being searched or changed, which goes on when the writer turns to another chapter. */
  isBusy: boolean;
  /** A new number puts the focus into the Find box. */
  focusTick: number;
}

const NOT_SEARCHED = { searched: null, book: null, pending: null };

export class BookFind extends Viewed<FindState> {
  #works = 0;

  constructor() {
    const isNew = { open: false, mode: 'find', query: '', replace: '', scope: 'chapter', focusTick: 0 } as const;
    super({ ...isNew, isBusy: false, ...NOT_SEARCHED });
  }

  async whileBusy<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    this.#works++;
    this.show({ isBusy: true });
    try {
      return await work();
    } finally {
      this.show({ isBusy: --this.#works > 0 });
    }
  }

  readonly set = (changes: Partial<FindState>): void => this.show(changes);

  openBar(mode: FindState['mode']): void {
    this.show({ open: true, mode, focusTick: this.getView().focusTick + 1 });
  }

  close(): void {
    this.show({ open: false, ...NOT_SEARCHED });
  }

  type(query: string): void {
    this.show({ query, ...(!query && NOT_SEARCHED) });
  }
}

export const optionsOf = ({ matchCase = false, wholeWord = false, regex = false }: SearchOptions): SearchOptions => ({
  matchCase,
  wholeWord,
  regex,
});

/** What the bar asks for is not what was last searched. */
export const isStale = (find: FindState): boolean => {
  const { searched, query, scope } = find;
  return (
    query !== '' && !(searched?.query === query && searched.scope === scope && sameSearchOptions(searched.opts, find))
  );
};

export const withMatches = ({ results }: BookSearchResults): ChapterResult[] =>
  results.filter(({ count }) => count > 0);

export const totalOf = (book: BookSearchResults | null): number =>
  book?.results.reduce((sum, { count }) => sum + count, 0) ?? 0;
