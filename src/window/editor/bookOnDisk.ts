import { DATE_ENTRY_MIN } from '../../shared/book/dateEntries.ts';
import { textOf } from '../../shared/book/values.ts';
import { takingTurns } from '../../shared/inTurn.ts';
import type { ChapterText, StructureOp, StructureResult } from '../../shared/library/types.ts';
import { type ipcInvoke, messageOf } from '../app/request.ts';
import type { Toast } from '../kit/toast.ts';
import {
  adoptedNotice,
  convertedNotice,
  lostTextNotice,
  type Notice,
  overwrittenNotice,
  type RecordNews,
  syncCopiesNotice,
  unsureNotice,
} from './bookNotices.ts';
import { BookState } from './bookView.ts';
import { BookCast } from './cast/bookCast.ts';
import { type BookComments, commentsOf } from './comments/bookComments.ts';
import { BookCitations } from './references/bookCitations.ts';
import { chapterLeft, noteLastSave } from './saving/lastSaves.ts';
import { BookSpelling } from './spelling/bookSpelling.ts';
import { untoldCopies } from './untoldCopies.ts';

export interface DiskTools {
  bookId: string;
  request: typeof ipcInvoke;
  toast: Toast;
}

/**
 * An open book as it is on disk: its record, the texts of its chapters, and what lies beside them. All of it is read and
 * changed here, and the view follows. Which chapter the writer is at makes no difference.
 */
export class BookOnDisk extends BookState {
  readonly bookId: string;
  /** The writer's comments on the chapters. */
  readonly comments: BookComments;
  /** Its sources, and the notes and citations of all chapters. */
  readonly citations: BookCitations;
  /** The people in it. */
  readonly cast: BookCast;
  /** Its dictionary, with the words that the writer added. */
  readonly spelling: BookSpelling;
  protected readonly request: typeof ipcInvoke;
  readonly #toast: Toast;
  /** Requests that answer with the book's record wait for each other, so that an old answer never hides a new one. */
  readonly #inTurn = takingTurns();
  /** The record could not be read the last time, which the writer was told. */
  #isRecordBroken = false;
  /** How many times the text of a chapter has changed since the book opened. */
  readonly #textChanges = new Map<string, number>();
  readonly #pictureLines = new Map<string, string>();

  constructor({ bookId, request, toast }: DiskTools) {
    super();
    this.bookId = bookId;
    this.comments = commentsOf({ bookId, request });
    this.citations = new BookCitations({ bookId, request });
    this.cast = new BookCast({ bookId, request });
    this.spelling = new BookSpelling({ bookId, request });
    this.request = request;
    this.#toast = toast;
  }

  protected notify([message, options]: Notice): void {
    this.#toast(message, options);
  }

  protected notifyOfError(error: unknown): void {
    this.notify([messageOf(error), { kind: 'error' }]);
  }

  // The record

  /**
   * Reads the record anew, and answers what is new in it. With `open`, files that other programs added or saved in older
   * formats are taken in.
   */
  loadBook({ open = false } = {}): Promise<RecordNews> {
    return this.#inTurn(async () => {
      const before = this.getView().book?.manifest;
      const wasBroken = this.#isRecordBroken;
      this.#isRecordBroken = true;
      const book = await this.request(open ? 'book:open' : 'book:get', this.bookId);
      this.#isRecordBroken = false;
      this.showBook(book, { picturesMayDiffer: true });
      if (book.adopted?.length) this.notify(adoptedNotice(book.adopted));
      if (book.converted?.length) this.notify(convertedNotice(book.converted));
      if (book.unsure?.length) this.notify(unsureNotice(book.unsure));
      if (book.syncCopies?.length) this.tellOfSyncCopies(book.syncCopies);
      return { before, after: book.manifest, wasBroken };
    });
  }

  protected tellOfSyncCopies(files: string[]): void {
    const news = untoldCopies(this.bookId, files);
    if (news.length) this.notify(syncCopiesNotice(news, () => this.#showInFolder(news[0]!)));
  }

  /** Tells what other programs wrote over of the writer's own; answers whether there was anything. */
  protected async tellOfOverwritten({ opens = false } = {}): Promise<boolean> {
    const losses = await this.request('book:overwritten', this.bookId, opens).catch(() => []);
    if (losses.length) this.notify(overwrittenNotice(losses, () => this.#showInFolder(losses[0]!.path)));
    return losses.length > 0;
  }

  /** Tells from which chapters other programs have taken whole paragraphs of the writer's, who may have left the book by then. */
  protected async tellOfLostText({ opens = false } = {}): Promise<void> {
    const losses = await this.request('book:overwrittenTexts', this.bookId, opens).catch(() => []);
    const title = textOf(this.getView().book?.manifest.title);
    if (losses.length) this.notify(lostTextNotice(title, losses, () => this.#showInFolder(losses[0]!.path)));
  }

  #showInFolder(file: string): void {
    const { dir } = this.getView().book!;
    this.request('shell:showItem', `${dir}/${file}`).catch((error) => this.notifyOfError(error));
  }

  /** Changes the chapter tree; answers nothing when that failed, which the writer is told. */
  async applyStructureOp(op: StructureOp): Promise<StructureResult | undefined> {
    try {
      return await this.#inTurn(async () => {
        const answer = await this.request('book:structure', this.bookId, op);
        this.showBook({ manifest: answer.manifest });
        return answer;
      });
    } catch (error) {
      this.notifyOfError(error);
      // It may have left the book, with only its file still in place.
      if (op.type === 'remove') await this.loadBook().catch(() => {});
      return undefined;
    }
  }

  // The chapters' texts

  /** Waits for the last edits of an editor just left, and reads again what changed while it was read. */
  protected async readChapter(id: string): Promise<ChapterText> {
    for (;;) {
      await chapterLeft(this.bookId, id);
      const changes = this.#textChanges.get(id);
      const text = await this.request('chapter:read', this.bookId, id);
      if (changes === this.#textChanges.get(id)) return text;
    }
  }

  /** Writes paragraphs to the end of a chapter that is not open; answers whether it could. */
  protected writeToEnd(id: string, text: string): Promise<boolean> {
    const write = async () => {
      await before;
      const { md: base } = await this.request('chapter:read', this.bookId, id);
      const md = [base.trimEnd(), text].filter(Boolean).join('\n\n');
      const { words } = await this.request('chapter:write', this.bookId, id, md, { base });
      this.chapterSaved(id, md, words);
      return true;
    };
    const before = chapterLeft(this.bookId, id);
    return noteLastSave(
      this.bookId,
      id,
      write().catch(() => false),
    );
  }

  /** The file of a chapter holds this text now: what is known of it follows. */
  readonly chapterSaved = (chapterId: string, md: string, words: number): void => {
    this.#textChanges.set(chapterId, (this.#textChanges.get(chapterId) ?? 0) + 1);
    const { book, chapter } = this.getView();
    if (!book) return;
    if (chapterId !== chapter?.id) this.citations.noteText(chapterId, md); // the open one's are told when it is left
    const isNews = this.notePictures(chapterId, md);
    const missing = book.missing.filter((id) => id !== chapterId);
    this.showBook({ words: { ...book.words, [chapterId]: words }, missing }, { picturesMayDiffer: isNews });
  };

  /** A chapter has no file. */
  protected noteMissing(chapterId: string): void {
    const { book } = this.getView();
    if (book && !book.missing.includes(chapterId)) this.showBook({ missing: [...book.missing, chapterId] });
  }

  /** Answers whether the chapter had other pictures when it was last seen. */
  protected notePictures(chapterId: string, md: string): boolean {
    const lines = (md.match(/!\[[^\]\n]*\]\([^)\n]*\)/g) ?? []).join('\n');
    const isNews = lines !== this.#pictureLines.get(chapterId);
    this.#pictureLines.set(chapterId, lines);
    return isNews;
  }

  // What lies beside them

  /** Looks for diary entries that could become subheadings. */
  async scanDates(): Promise<void> {
    const found = await this.request('book:dates:scan', this.bookId).catch(() => undefined);
    if (found) this.show({ bareDates: found.prompt && found.dates >= DATE_ENTRY_MIN ? found.dates : 0 });
  }

  /** The writer does not want to be asked about this book's dates again. */
  readonly dismissDates = (): void => {
    this.show({ bareDates: 0 });
    this.request('book:dates:prompt', this.bookId, false).catch(() => {});
  };
}
