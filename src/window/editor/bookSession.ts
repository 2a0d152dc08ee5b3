import { DATE_ENTRY_MIN } from '../../shared/book/dateEntries.ts';
import { mdWordCount } from '../../shared/book/markdown/index.ts';
import { findItem } from '../../shared/book/structure/index.ts';
import type { ChapterPlace, Section } from '../../shared/book/types.ts';
import type { BookChange, ChapterText, OpenedBook, StructureOp, StructureResult } from '../../shared/library/types.ts';
import { trackSave } from '../app/flush.ts';
import { type ipcInvoke, messageOf } from '../app/request.ts';
import type { Toast } from '../kit/toast.ts';
import {
  adoptedNotice,
  convertedNotice,
  type Notice,
  recordNotice,
  savedElsewhereNotice,
  unsureNotice,
} from './bookNotices.ts';
import { BookState, type OpenedChapter, type Opening } from './bookView.ts';
import type { RevealRequest } from './chapterEditorProps.ts';
import { chapterHead } from './chapterHead.ts';
import { enterBook, leaveBook } from './cloudPresence.ts';
import { changedPictures } from './pictures/pictureFiles.ts';
import { type ChapterEditorHandle, chapterLeft } from './saving/chapterSaving.ts';
import type { TypedAhead } from './typedAhead.ts';

export interface BookTools {
  bookId: string;
  request: typeof ipcInvoke;
  toast: Toast;
  /** Back to the bookshelf, where the book cannot be opened. */
  goShelf: () => void;
  /** Begins to take what is typed for a page that is not there yet. */
  typedAhead: () => TypedAhead;
}

/** Stands for the id of a new chapter until it has one. */
const BEING_MADE = '+';

/**
 * One open book: which chapter is in the editor, what is known of the others, and what follows when either changes,
 * here or on disk. It lives from `open` to `leave`.
 */
export class BookSession extends BookState {
  readonly bookId: string;
  readonly #tools: BookTools;
  #editor: ChapterEditorHandle | null = null;
  #hasLeft = false;
  /** The chapter picked last, open or on its way; the number tells a later pick from an earlier one. */
  #picked: string | undefined;
  #picks = 0;
  /** Requests that answer with the book's record wait for each other, so that an old answer never hides a new one. */
  #recordTurn: Promise<unknown> = Promise.resolve();
  readonly #adding = new Map<string, { typed: TypedAhead; added: Promise<StructureResult | undefined> }>();
  /** Chapters that changed on disk since they were last read. */
  readonly #changedSince = new Set<string>();
  readonly #pictureLines = new Map<string, string>();
  readonly #toldOfFormat = new Set<boolean>();
  /** The writer was told that the record on disk cannot be read. */
  #isRecordBroken = false;

  constructor(tools: BookTools) {
    super();
    this.bookId = tools.bookId;
    this.#tools = tools;
  }

  #tell([message, options]: Notice): void {
    this.#tools.toast(message, options);
  }

  #fail(error: unknown): void {
    this.#tell([messageOf(error), { kind: 'error' }]);
  }

  /** Opens the book at a chapter, or where its main text begins. */
  async open(chapterId?: string): Promise<void> {
    this.#hasLeft = false;
    this.#picked = chapterId;
    void this.#loadComments();
    try {
      const elsewhere = await enterBook(this.#tools.request, this.bookId, () => this.show({ isFetching: true }));
      this.show({ elsewhere, isFetching: false });
      await this.loadBook({ open: true });
    } catch (error) {
      if (this.#hasLeft) return;
      this.#fail(error);
      this.#tools.goShelf();
      return;
    }
    const { places } = this.getView();
    const first =
      places.find(({ chapter }) => chapter.id === this.#picked) ??
      places.find(({ section }) => section === 'body') ??
      places[0];
    await this.openChapter(first?.chapter.id, { skipFlush: true });
    this.show({ isOpen: true });
  }

  /** The screen goes away; its editor hands over its own last edits. */
  leave(): void {
    this.#hasLeft = true;
    this.#picks++;
    leaveBook(this.#tools.request, this.bookId);
  }

  /** The writer has read that the book is open on another computer. */
  readonly dismissElsewhere = (): void => this.show({ elsewhere: null });

  /** Takes the live editor of the open chapter, as soon as there is one. */
  readonly holdEditor = (editor: ChapterEditorHandle | null): void => {
    this.#editor = editor;
  };

  /** Saves the open chapter, or keeps its text elsewhere. */
  readonly flushEditor = async (): Promise<void> => {
    await this.#editor?.flush();
  };

  /** The book is left: a new chapter that is on its way stays closed, and what was typed for it is written to its file. */
  readonly flushBook = (): Promise<void> => {
    if (this.#adding.size) this.#remain();
    return this.flushEditor();
  };

  /** The file of a chapter holds this text now: what is known of it follows. */
  readonly chapterSaved = (chapterId: string, md: string, words: number): void => {
    this.#changedSince.add(chapterId);
    const { book } = this.getView();
    if (!book) return;
    const isNews = this.#notePictures(chapterId, md);
    const missing = book.missing.filter((id) => id !== chapterId);
    this.showBook({ words: { ...book.words, [chapterId]: words }, missing }, { picturesMayDiffer: isNews });
  };

  #notePictures(chapterId: string, md: string): boolean {
    const lines = (md.match(/!\[[^\]\n]*\]\([^)\n]*\)/g) ?? []).join('\n');
    const isNews = lines !== this.#pictureLines.get(chapterId);
    this.#pictureLines.set(chapterId, lines);
    return isNews;
  }

  // Chapters

  /** Another screen asks for a chapter of this book. */
  async requestChapter(id: string): Promise<void> {
    if (this.getView().book) await this.openChapter(id);
    else this.#picked = id;
  }

  /** Opens a chapter once the open one is saved, or none. Of several picked in quick succession, the last one opens. */
  async openChapter(
    id: string | undefined,
    { skipFlush = false, typed, ...opening }: Opening & { skipFlush?: boolean; typed?: TypedAhead | undefined } = {},
  ): Promise<void> {
    const pick = ++this.#picks;
    this.#picked = id;
    const { chapter } = this.getView();
    if (id && id === chapter?.id) {
      if (opening.reveal) this.show({ chapter: { ...chapter, reveal: opening.reveal } });
      return;
    }
    const wasInText = this.#editor?.isInText();
    if (!skipFlush) await this.flushEditor();
    if (pick !== this.#picks) return;
    if (!id) {
      this.#replaceEditor(undefined);
      return;
    }
    if (!this.getView().chapter) this.show({ isReading: true });
    try {
      const { md } = await this.#readChapter(id);
      if (pick !== this.#picks) return;
      const { book, labels } = this.getView();
      const head = book && chapterHead(book.manifest, labels, id);
      // Who went to the text while this one was on its way means to write in this one.
      const focus = !wasInText && this.#editor?.isInText() ? 'text' : undefined;
      if (head) this.#replaceEditor({ id, md, head, focus, ...opening, typed: typed?.take() });
      else this.#stay();
    } catch (error) {
      if (pick !== this.#picks) return;
      this.#fail(error);
      this.#stay();
    }
  }

  #replaceEditor(chapter: OpenedChapter | undefined): void {
    this.#editor?.leaveField(); // the writer may have gone on there while the other chapter was read
    this.#editor = null; // the new one comes with the drawing that follows
    if (chapter) this.#notePictures(chapter.id, chapter.md);
    this.showChapter(chapter);
  }

  /** The chapter picked cannot be shown: the one before stays, when it is still in the book. */
  #stay(): void {
    const { chapter, book } = this.getView();
    const isThere = chapter && book && findItem(book.manifest, chapter.id);
    this.#picked = isThere ? chapter.id : undefined;
    if (isThere) this.show({ isReading: false });
    else this.#replaceEditor(undefined);
  }

  /** Waits for the last edits of an editor just left, and reads again what changed while it was read. */
  async #readChapter(id: string): Promise<ChapterText> {
    for (;;) {
      await chapterLeft(this.bookId, id);
      this.#changedSince.delete(id);
      const text = await this.#tools.request('chapter:read', this.bookId, id);
      if (!this.#changedSince.has(id)) return text;
    }
  }

  /** Shows one use of a picture in its chapter. */
  revealPicture(picture: Omit<RevealRequest, 'tick'>): Promise<void> {
    return this.openChapter(picture.chapterId, { reveal: { ...picture, tick: Date.now() } });
  }

  /** The writer types on in the open chapter: they stay there, and one that is still on its way does not open. */
  readonly typesOn = (): void => {
    const { chapter, places } = this.getView();
    if (places.some((place) => place.chapter.id === chapter?.id)) this.#remain();
  };

  /** The open chapter stays, whichever one was picked since. */
  #remain(): void {
    this.#picks++;
    this.#picked = this.getView().chapter?.id;
  }

  // The book's record

  /** Reads the record anew. With `open`, files that other programs added or saved in older formats are taken in. */
  loadBook({ open = false } = {}): Promise<OpenedBook> {
    return this.#inTurn(async () => {
      const book = await this.#tools.request(open ? 'book:open' : 'book:get', this.bookId);
      this.showBook(book, { picturesMayDiffer: true });
      if (book.adopted?.length) this.#tell(adoptedNotice(book.adopted));
      if (book.converted?.length) this.#tell(convertedNotice(book.converted));
      if (book.unsure?.length) this.#tell(unsureNotice(book.unsure));
      return book;
    });
  }

  #inTurn<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    const answer = this.#recordTurn.then(ask);
    this.#recordTurn = answer.catch(() => {});
    return answer;
  }

  /** Changes the chapter tree; answers nothing when that failed, which the writer is told. */
  async applyStructureOp(op: StructureOp): Promise<StructureResult | undefined> {
    try {
      // The file may be moved or renamed.
      if (op.type === 'remove' || op.type === 'update') await this.flushEditor();
      return await this.#inTurn(async () => {
        const answer = await this.#tools.request('book:structure', this.bookId, op);
        this.showBook({ manifest: answer.manifest });
        return answer;
      });
    } catch (error) {
      this.#fail(error);
      // It may have left the book, with only its file still in place.
      if (op.type === 'remove') await this.loadBook().catch(() => {});
      return undefined;
    }
  }

  /** Adds a chapter and opens it. Until it is open, the same wish once more, as of a double click, adds no other. */
  addChapter(
    section: Section,
    anchorId?: string,
    where: 'before' | 'after' | 'into' = 'after',
    title = '',
  ): Promise<StructureResult | undefined> {
    const op: StructureOp = { type: 'add', kind: 'chapter', section, where, title, ...(anchorId && { anchorId }) };
    const wish = JSON.stringify(op);
    let adding = this.#adding.get(wish);
    if (!adding) {
      const typed = this.#tools.typedAhead();
      adding = { typed, added: trackSave(this.#add(op, typed)).finally(() => this.#adding.delete(wish)) };
      this.#adding.set(wish, adding);
    }
    adding.typed.listen();
    return adding.added;
  }

  /** The new chapter opens with what was typed for it, unless the writer has gone on to another one since. */
  async #add(op: StructureOp, typed: TypedAhead): Promise<StructureResult | undefined> {
    const focus = this.getView().places.length ? 'text' : 'title';
    const pick = ++this.#picks;
    this.#picked = BEING_MADE;
    const reply = await this.applyStructureOp(op);
    const id = reply?.created?.id;
    if (pick === this.#picks) {
      if (id) await this.openChapter(id, { focus, typed });
      else this.#stay();
    }
    const rest = typed.take().trim(); // the writer has gone on, or there is no new chapter
    if (rest && !(await this.#writeNew(id, rest.replace(/\n+/g, '\n\n'))))
      this.#tell([`What you typed for the new chapter could not be saved: ${rest}`, { kind: 'error', timeout: 0 }]);
    return reply;
  }

  /** Writes a chapter that was just made and is not open; answers whether it could. */
  async #writeNew(id: string | undefined, md: string): Promise<boolean> {
    if (!id) return false;
    try {
      const { words } = await this.#tools.request('chapter:write', this.bookId, id, md, { base: '' });
      this.chapterSaved(id, md, words);
      return true;
    } catch {
      return false;
    }
  }

  /** Removes a chapter. Where it was the open one, the writer goes on with the one that took its place. */
  async removeChapter(id: string): Promise<void> {
    const at = this.getView().places.findIndex(({ chapter }) => chapter.id === id);
    await this.applyStructureOp({ type: 'remove', id });
    await this.#replaceGone((places) => places[at] ?? places.at(-1));
  }

  async removePart(id: string, keepChapters: boolean): Promise<void> {
    await this.applyStructureOp({ type: 'remove', id, keepChapters });
    await this.#replaceGone();
  }

  /** Opens another chapter when the one that the writer is at has left the book, or when there was none. */
  async #replaceGone(
    choose: (places: readonly ChapterPlace[]) => ChapterPlace | undefined = ([first]) => first,
  ): Promise<void> {
    const { places, isOpen } = this.getView();
    if (!isOpen || this.#picked === BEING_MADE || places.some(({ chapter }) => chapter.id === this.#picked)) return;
    await this.openChapter(choose(places)?.chapter.id, { skipFlush: true });
  }

  // What changed on disk

  /** Reads the book and its open chapter anew. With `flush`, what the writer typed is saved before. */
  async reload({ flush = false } = {}): Promise<void> {
    try {
      if (flush) await this.flushEditor();
      await this.loadBook();
    } catch (error) {
      this.#fail(error);
      return;
    }
    await this.#replaceGone();
    const id = this.getView().chapter?.id;
    const text = id && (await this.#readChapter(id).catch(() => undefined));
    if (text && id === this.getView().chapter?.id) this.#editor?.externalUpdate(text.md, text);
  }

  /** Takes in what other programs or cloud sync did to the book. */
  async takeChange(change: BookChange, { isEditingDetails = false } = {}): Promise<void> {
    if (change.bookId !== this.bookId) return;
    if (change.type === 'chapter') this.#takeChapter(change);
    else if (change.type === 'chapter-missing') this.#takeMissing(change.chapterId);
    else if (change.type === 'manifest') await this.#takeRecord(change.adopted ?? [], isEditingDetails);
    else if (change.type === 'notes') await this.#loadComments();
    else if (change.type === 'picture') {
      changedPictures.note(this.bookId, change.file);
      this.picturesChanged();
    }
  }

  #takeChapter({ chapterId, md, encoding, unsure = false }: Extract<BookChange, { type: 'chapter' }>): void {
    this.chapterSaved(chapterId, md, mdWordCount(md));
    if (chapterId === this.getView().chapter?.id) this.#editor?.externalUpdate(md);
    if (!encoding || this.#toldOfFormat.has(unsure)) return;
    this.#toldOfFormat.add(unsure);
    this.#tell(savedElsewhereNotice(this.getView().labels.get(chapterId)?.heading, unsure));
  }

  #takeMissing(chapterId: string): void {
    const { book, chapter } = this.getView();
    if (book && !book.missing.includes(chapterId)) this.showBook({ missing: [...book.missing, chapterId] });
    if (chapterId !== chapter?.id) return;
    this.#editor?.externalUpdate('', { missing: true });
    this.#tell([
      'The file for this chapter was deleted on disk. It will be recreated the next time the chapter is saved.',
      { kind: 'error' },
    ]);
  }

  async #takeRecord(adopted: string[], isEditingDetails: boolean): Promise<void> {
    const before = this.getView().book?.manifest;
    const wasBroken = this.#isRecordBroken;
    try {
      await this.loadBook();
      this.#isRecordBroken = false;
    } catch (error) {
      this.#isRecordBroken = true;
      this.#fail(error);
      return;
    }
    if (adopted.length) this.#tell(adoptedNotice(adopted));
    else if (before && !isEditingDetails) {
      // The dialog takes changes in itself.
      const news = recordNotice(before, this.getView().book!.manifest, wasBroken);
      if (news) this.#tell(news);
    }
    await this.#replaceGone();
  }

  /** What lies beside the chapters is worth no message when it cannot be read: what is known stays. */
  async #loadComments(): Promise<void> {
    const comments = await this.#tools.request('book:notes:get', this.bookId).catch(() => undefined);
    if (comments) this.show({ comments });
  }

  /** Looks for diary entries that could become subheadings. */
  async scanDates(): Promise<void> {
    const found = await this.#tools.request('book:dates:scan', this.bookId).catch(() => undefined);
    if (found) this.show({ bareDates: found.prompt && found.dates >= DATE_ENTRY_MIN ? found.dates : 0 });
  }

  /** The writer does not want to be asked about this book's dates again. */
  readonly dismissDates = (): void => {
    this.show({ bareDates: 0 });
    this.#tools.request('book:dates:prompt', this.bookId, false).catch(() => {});
  };
}
