import type { CharactersChange, WritingCast } from '../../../shared/characters/answers.ts';
import { type NameMatcher, nameMatcher } from '../../../shared/characters/names.ts';
import { isSameSet } from '../../../shared/characters/set.ts';
import type { ipcInvoke } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';

export type CastPerson = WritingCast['characters'][number];

/** The cast as the editor uses it. */
export interface LoadedCast extends WritingCast {
  matcher: NameMatcher;
  byId: ReadonlyMap<string, CastPerson>;
}

/** Other programs write one entry after the other. */
const RELOAD_DELAY_MS = 300;

interface CastTools {
  bookId: string;
  request: typeof ipcInvoke;
}

/** The people of the book that is being written, with what is established about them up to this book. */
export class BookCast extends Viewed<{ cast: LoadedCast | null }> {
  readonly #tools: CastTools;
  #asked = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(tools: CastTools) {
    super({ cast: null });
    this.#tools = tools;
  }

  /** Reads the cast anew. That it cannot be read is worth no message: what is known of it stays. */
  readonly reload = async (): Promise<void> => {
    const request = ++this.#asked;
    const read = await this.#tools.request('characters:writing', this.#tools.bookId).catch(() => undefined);
    if (!read || request !== this.#asked) return;
    const byId = new Map(read.characters.map((person) => [person.id, person]));
    this.show({ cast: { ...read, matcher: nameMatcher(read.characters), byId } });
  };

  /** Other programs changed the files of a cast, maybe of this one. */
  readonly takeChange = ({ scope }: Partial<CharactersChange>): void => {
    const { cast } = this.getView();
    if (cast && scope && !isSameSet(cast.scope, scope)) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.reload, RELOAD_DELAY_MS);
  };

  /** The book is left. */
  close(): void {
    clearTimeout(this.#timer);
    this.#asked++;
  }
}
