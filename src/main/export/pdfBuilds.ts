import type { EventPayload } from '../../shared/channels/index.ts';

/** What a build's progress raises once it is cancelled: no failure, and no file. */
export const PDF_CANCELED = Symbol('PDF build cancelled');

const MOST_EARLY_CANCELS = 50;

interface Build {
  token: string;
  isCanceled: boolean;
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

  /** Begins a build. `onProgress` raises `PDF_CANCELED` when the writer has stopped it; `done` ends it in any case. */
  start(id: string, token = '') {
    const build: Build = { token, isCanceled: token !== '' && this.#canceledEarly.includes(token) };
    this.#running.set(id, build);
    this.#send({ id, fraction: 0, stage: 'prepare' });
    return {
      onProgress: (fraction: number, stage: string | null = null): void => {
        if (build.isCanceled) throw PDF_CANCELED;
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
    if (build && (!token || build.token === token)) build.isCanceled = true;
    else if (token) this.#canceledEarly = [...this.#canceledEarly, token].slice(-MOST_EARLY_CANCELS);
  }
}
