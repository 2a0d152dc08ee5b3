import type { EventPayload } from '../../shared/channels/index.ts';

/** What a build's progress raises once it is cancelled: no failure, and no file. */
export const PDF_CANCELED = Symbol('PDF build cancelled');

const MOST_EARLY_CANCELS = 50;

interface Build {
  token: string;
  cancel: AbortController;
}

/** The PDF builds that run, one for each book, and how the writer stops them. */
export class PdfBuilds {
  #running = new Map<string, Build>();
  /** Tokens of builds that were cancelled before they began. */
  #canceledEarly: string[] = [];
  #send: (progress: EventPayload<'export:progress'>) => void;

  constructor(send: (progress: EventPayload<'export:progress'>) => void) {
    this.#send = send;
  }

  /**
   * Begins a build. When the writer stops it, `signal` ends the work under way, which may say nothing for a while, and
   * `onProgress` raises `PDF_CANCELED`; `done` ends it in any case.
   */
  start(id: string, token = '') {
    const build: Build = { token, cancel: new AbortController() };
    const { signal } = build.cancel;
    if (token && this.#canceledEarly.includes(token)) build.cancel.abort(PDF_CANCELED);
    this.#running.set(id, build);
    this.#send({ id, fraction: 0, stage: 'prepare' });
    return {
      signal,
      onProgress: (fraction: number, stage: string | null = null): void => {
        signal.throwIfAborted();
        this.#send({ id, fraction, stage });
      },
      done: (): void => {
        if (this.#running.get(id) === build) this.#running.delete(id);
        this.#canceledEarly = this.#canceledEarly.filter((early) => early !== token);
      },
    };
  }

  /** Stops the build of a book; with a token only that one, even if it has yet to begin. */
  cancel(id: string, token = ''): void {
    const build = this.#running.get(id);
    if (build && (!token || build.token === token)) build.cancel.abort(PDF_CANCELED);
    else if (token) this.#canceledEarly = [...this.#canceledEarly, token].slice(-MOST_EARLY_CANCELS);
  }
}
