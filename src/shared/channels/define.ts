type Signature = (...args: never[]) => unknown;

/** What the request layer has to know of a channel besides its types. */
export interface Marks {
  /**
   * What a successful request changed, for cloud sync: the book named first; a new book, by the result's `id`; the
   * bookshelf's fonts; or a character set, named first or in the result's `scope`.
   */
  writes?: 'book' | 'newBook' | 'fonts' | 'set';
  /** The series that changed with it: named first or second, or the `id` of the result or of its `shared`. */
  series?: 'first' | 'second' | 'result' | 'shared';
  /** The result lists further books that changed in its `books`. */
  moreBooks?: true;
  /** The set whose prompt files name what changed: a series change refreshes its own without this mark. */
  prompts?: 'set' | 'setOfBook';
  /**
   * Whether the end of the program waits for it, as it does for all that `writes`: also for what moves or keeps texts
   * without a change for cloud sync to hear of, and not for what is of no use without a window.
   */
  untilDone?: boolean;
  /** Refused where the Offline mode turns AI off or cloud sync off, or before cloud sync is there. */
  needs?: 'ai' | 'cloud' | 'cloudReady';
}

declare const signature: unique symbol;
declare const payload: unique symbol;

export interface Request<S extends Signature = Signature> extends Marks {
  /** Only a type: arguments and result as a function. */
  readonly [signature]?: S;
}

export interface Event<P = unknown> {
  readonly [payload]?: (given: P) => void;
}

export type SignatureOf<R> = R extends Request<infer S> ? S : never;
export type PayloadOf<E> = E extends Event<infer P> ? P : never;

export const request = <S extends Signature>(marks: Marks = {}): Request<S> => marks;
export const event = <P = undefined>(): Event<P> => ({});
