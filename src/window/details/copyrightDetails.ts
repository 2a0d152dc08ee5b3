import {
  type BookDetailsForm,
  detailsDiff,
  refreshDetails,
  resolveDetails,
} from '../../shared/book/bookDetails/index.ts';
import { PCN_FORMAT_MESSAGE } from '../../shared/book/pcn.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { trackSave } from '../app/flush.ts';
import { IpcError, type ipcInvoke } from '../app/request.ts';
import { Viewed } from '../kit/viewed.ts';
import { conflictsOf, hasBadNumber, startEditing } from './detailsState.ts';
import { formEdits } from './formEdits.ts';

/** A book's details as another dialog edits them beside its own settings. */
export interface LoadedDetails {
  /** The book's record. */
  m: Manifest;
  /** What a save is measured against. */
  start: BookDetailsForm;
  form: BookDetailsForm;
}

/** Keeps the copyright details of one book for a dialog that saves them before it goes on. */
export class CopyrightDetails extends Viewed<{ loaded?: LoadedDetails }> {
  readonly #bookId: string;
  readonly #request: typeof ipcInvoke;

  readonly edits = formEdits((edit) => {
    const { loaded } = this.getView();
    if (loaded) this.show({ loaded: { ...loaded, form: edit(loaded.form) } });
  });

  constructor(bookId: string, request: typeof ipcInvoke) {
    super({});
    this.#bookId = bookId;
    this.#request = request;
  }

  /** A book that cannot be read leaves everything as it is. */
  async load(): Promise<void> {
    const book = await this.#request('book:get', this.#bookId).catch(() => undefined);
    if (!book) return;
    const { form, start } = startEditing(book.manifest);
    this.show({ loaded: { m: book.manifest, start, form } });
  }

  get isChanged(): boolean {
    const { loaded } = this.getView();
    return loaded !== undefined && Object.keys(detailsDiff(loaded.start, loaded.form).patch).length > 0;
  }

  /**
   * Saves the changed details; answers whether there were any. It fails with a message for the writer. What the writer
   * typed stays in the form whatever happens, also while a save is under way.
   */
  readonly save = async (): Promise<boolean> => {
    const sent = this.getView().loaded;
    const { patch, base } = sent ? detailsDiff(sent.start, sent.form) : { patch: {}, base: {} };
    if (!sent || Object.keys(patch).length === 0) return false;
    if (hasBadNumber(sent.form, patch)) throw new Error(PCN_FORMAT_MESSAGE);
    try {
      const saved = await trackSave(this.#request('book:updateMeta', this.#bookId, patch, { base }));
      this.#takeIn(saved, sent.form);
      return true;
    } catch (error) {
      const { code, details } = error as IpcError;
      const fresh = code === 'DETAILS_CHANGED' && (details as { manifest?: Manifest } | undefined)?.manifest;
      const message = fresh && this.#takeIn(fresh, sent.start);
      throw message ? new IpcError({ code, message, details }) : error;
    }
  };

  /**
   * Takes in the record and keeps what the writer changed since `start`, so that the next save goes through. Answers
   * what to tell them of details that were changed outside as well.
   */
  #takeIn(fresh: Manifest, start: BookDetailsForm): string {
    const { form } = this.getView().loaded!;
    const refreshed = refreshDetails({ start, form, fresh });
    this.show({ loaded: { m: fresh, ...resolveDetails(refreshed, true) } });
    const versions = conflictsOf(refreshed).map(
      ({ label, mine, theirs }) => `${label}: yours “${mine}” · other “${theirs}”.`,
    );
    return versions.length ? `${CHANGED_IN_TWO_PLACES} ${versions.join(' ')} ${KEPT}` : '';
  }
}

const CHANGED_IN_TWO_PLACES =
  'Nothing was exported yet: while you were editing, copyright page details were also changed outside Marrowleaf, for example by an AI assistant or on another computer.';
const KEPT = 'Your version is kept. Export again to use it, or change it first.';
