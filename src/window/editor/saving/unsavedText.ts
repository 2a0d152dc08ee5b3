import { settlesInTime, type Unsaved } from '../../app/flush.ts';
import { type ipcInvoke, messageOf } from '../../app/request.ts';
import { toldOfCopies } from '../../app/useKeptEdits.ts';
import type { Toast, ToastOptions } from '../../kit/toast.ts';

/** What is needed to put a text somewhere safe and to tell the writer where. */
export interface KeepingTools {
  bookId: string;
  chapterId: string;
  /** The chapter's name in messages; empty for none. */
  chapterLabel: () => string;
  bookTitle?: string | undefined;
  request: typeof ipcInvoke;
  toast: Toast;
  /** Puts a text on the clipboard; fails when it cannot. */
  copyText: (text: string) => Promise<unknown>;
}

export const LONG_NOTICE = 15_000;
/** What cannot be saved is copied so long afterwards: a question may stand, and a disk fail, for a whole evening. */
const COPY_MS = 60_000;
/** The browser's clipboard answers at once, or never: not to who last pressed something a few seconds ago. */
const CLIPBOARD_MS = 1000;
/** Only a copy outside the book's folder has its full path. */
export const isAbsolute = (path: string) => /^(?:[a-z]:)?[\\/]/i.test(path);

/** The texts of one chapter that could not be saved. A text counts as kept only when there is a copy of it. */
export class UnsavedText {
  #tools: KeepingTools;
  #kept: { text: string; path: string } | undefined;
  /** The copy that the writer is told of when the window next opens, unless the text is saved before. */
  #noted: string | undefined;
  /** The copy in case of a crash, of which the writer is told after one. */
  #meanwhile: { text: string; path: string } | undefined;
  /** Answers what is to be in that copy. */
  #unsaved: () => string | undefined = () => undefined;
  #copyTimer: ReturnType<typeof setTimeout> | undefined;
  /** Where the writer was told that a chapter without a place in the book is kept. */
  #removedTo: string | undefined;
  /** Ends when what the writer was told holds no more. */
  #told = new AbortController();
  #toldPlace = new AbortController();
  #saves = 0;
  #keeping: { text: string; done: Promise<boolean> } | undefined;

  constructor(tools: KeepingTools) {
    this.#tools = tools;
  }

  /** The chapter is open again, in an editor of its own. */
  goOn(tools: KeepingTools): void {
    this.#tools = tools;
  }

  /** Remembers that a copy of the text was made at `path`; without a path there is none. */
  noteCopy(text: string, path: string | undefined): void {
    if (path) this.#kept = { text, path };
  }

  isKept(text: string): boolean {
    return !text.trim() || text === this.#kept?.text;
  }

  /** What is to be said of a text that is not in the chapter's file. */
  report(text: string): Unsaved {
    const keptAt = text === this.#kept?.text ? this.#kept.path : text.trim() ? undefined : '';
    return { what: `your last edits in ${this.#tools.chapterLabel() || 'this chapter'}`, keptAt };
  }

  /** Tells the writer something that holds until the text is saved. */
  tell(message: string, options: ToastOptions): void {
    this.#tools.toast(message, { ...options, until: this.#told.signal });
  }

  /** Tells them where the text is, in place of where it was before. */
  #tellPlace(message: string, options: ToastOptions): void {
    this.#toldPlace.abort();
    this.#toldPlace = new AbortController();
    this.#tools.toast(message, { ...options, until: this.#toldPlace.signal });
  }

  /** The text is saved after all. */
  saved(): void {
    this.#saves++;
    this.#endCopying();
    this.#told.abort();
    this.#told = new AbortController();
    this.#removedTo = undefined;
    this.#toldPlace.abort();
    this.#forget(this.#noted);
    this.#noted = undefined;
    this.#forget(this.#meanwhile?.path);
    this.#meanwhile = undefined;
  }

  /** A crash must not take all that was typed since the last save: in a while, what `unsaved` answers is copied. */
  copyLater(unsaved: () => string | undefined): void {
    this.#unsaved = unsaved;
    this.#copyTimer ??= setTimeout(() => {
      this.#copyTimer = undefined;
      const text = this.#unsaved();
      if (text !== undefined) void this.keepMeanwhile(text);
    }, COPY_MS);
  }

  #endCopying(): void {
    clearTimeout(this.#copyTimer);
    this.#copyTimer = undefined;
  }

  /** Copies a text that could not be saved for a while, in place of the copy before, without a word. */
  async keepMeanwhile(text: string): Promise<void> {
    if (this.isKept(text) || text === this.#meanwhile?.text) return;
    const saves = this.#saves;
    const path = await this.#makeCopy(text, [this.#meanwhile?.path]);
    if (!path) return;
    if (saves !== this.#saves) return this.#forget(path);
    this.#meanwhile = { text, path };
    toldOfCopies.add(path);
  }

  /**
   * Copies what the writer goes on with in a chapter that another program took out of the book, and tells them so once.
   * Answers whether there is a copy.
   */
  async keepRemoved(text: string): Promise<boolean> {
    await this.keepMeanwhile(text);
    const path = this.isKept(text) ? this.#kept?.path : text === this.#meanwhile?.text && this.#meanwhile.path;
    if (!path) return !text.trim();
    const place = isAbsolute(path) ? 'Marrowleaf’s own folder' : 'the book folder’s .versions folder';
    if (place !== this.#removedTo)
      this.#tellPlace(`Another program took this chapter out of the book. What you write in it is kept in ${place}.`, {
        kind: 'error',
        title: this.#tools.chapterLabel(),
        timeout: 0,
      });
    this.#removedTo = place;
    return true;
  }

  #forget(path: string | undefined): void {
    const { request, bookId } = this.#tools;
    if (path) void request('keptEdits:forget', bookId, path).catch(() => {});
  }

  /** Makes a copy among the chapter's versions without a word; answers whether there is one. */
  async keepQuietly(text: string, reason: 'saved' | 'replaced' | 'not-chosen'): Promise<boolean> {
    const { request, bookId, chapterId } = this.#tools;
    if (!this.isKept(text))
      this.noteCopy(text, await request('chapter:keepVersion', bookId, chapterId, text, reason).catch(() => ''));
    return this.isKept(text);
  }

  /**
   * Keeps a text in the book's folder, else in the program's own, else on the clipboard, and tells the writer where.
   * Answers whether it is anywhere.
   */
  keepUnsavedText(text: string, why: 'conflict' | 'failed' = 'conflict'): Promise<boolean> {
    if (text === this.#kept?.text && this.#kept.path === this.#noted) return Promise.resolve(true);
    if (this.#keeping?.text !== text) {
      const keeping = { text, done: this.#keep(text, why) };
      this.#keeping = keeping;
      keeping.done.finally(() => {
        if (this.#keeping === keeping) this.#keeping = undefined;
      });
    }
    return this.#keeping!.done;
  }

  async #keep(text: string, why: 'conflict' | 'failed'): Promise<boolean> {
    this.#endCopying();
    const { request, toast, chapterLabel } = this.#tools;
    const label = chapterLabel() || 'this chapter';
    const notSaved = `Your last edits in ${label} could not be saved`;
    const saves = this.#saves;
    const wasKept = text === this.#kept?.text; // by a refused save, of which the chapter's screen speaks
    const older = this.#noted;
    const path = await this.#makeCopy(text, [older, this.#meanwhile?.path]);
    if (saves !== this.#saves) {
      this.#forget(path);
      return true;
    }
    this.#kept = path ? { text, path } : undefined;
    this.#noted = path || older;
    if (!path) return this.#keepOnClipboard(text, notSaved);
    this.#meanwhile = undefined;
    toldOfCopies.add(path);
    if (wasKept) return true;

    if (isAbsolute(path))
      this.#tellPlace(
        `${notSaved}, and no copy could be kept in the book folder. Marrowleaf kept them in its own folder instead: ${path}`,
        {
          kind: 'error',
          timeout: 0,
          action: {
            label: 'Show in folder',
            onClick: () =>
              void request('shell:showItem', path).catch((error) => toast(messageOf(error), { kind: 'error' })),
          },
        },
      );
    else if (why === 'failed')
      this.#tellPlace(`${notSaved}. They are kept in the book folder: ${path}`, { kind: 'info', timeout: LONG_NOTICE });
    else
      this.#tellPlace(
        `Your unsaved text in ${label} was not saved over the version changed on disk. It is kept in the book folder: ${path}`,
        { kind: 'info', timeout: LONG_NOTICE },
      );
    return true;
  }

  /**
   * Answers the path of the copy, or the empty text when there is none, or none in time. The earlier copies are forgotten
   * in the same step: the window may be closing, and have no other.
   */
  async #makeCopy(text: string, earlier: (string | undefined)[]): Promise<string> {
    const { request, bookId, chapterId, chapterLabel, bookTitle = '' } = this.#tools;
    const insteadOf = earlier.filter((path) => path !== undefined);
    const names = { book: bookTitle, chapter: chapterLabel(), from: this.#meanwhile?.text, insteadOf };
    let path = '';
    const copy = request('chapter:keepVersion', bookId, chapterId, text, 'unsaved', names).then((made) => {
      path = made;
    });
    await settlesInTime(copy);
    return path;
  }

  async #keepOnClipboard(text: string, notSaved: string): Promise<boolean> {
    const { copyText } = this.#tools;
    if (!text.trim()) {
      this.#tellPlace(`${notSaved}. The chapter file still has the text it had before.`, { kind: 'error', timeout: 0 });
      return true;
    }
    const copying = copyText(text).then(
      () => true,
      () => false,
    );
    const isCopied = (await settlesInTime(copying, CLIPBOARD_MS)) && (await copying);
    const where = isCopied ? ' The chapter’s text with your edits is on the clipboard: paste it somewhere safe.' : '';
    this.#offerCopy(text, `${notSaved}, and no copy could be kept in the book folder.${where}`);
    return isCopied;
  }

  /** The notice may hold the only copy of the text, so it comes back when copying fails. */
  #offerCopy(text: string, message: string): void {
    const copy = () => void this.#tools.copyText(text).catch(() => this.#offerCopy(text, message));
    this.#tellPlace(message, { kind: 'error', timeout: 0, action: { label: 'Copy text', onClick: copy } });
  }
}
