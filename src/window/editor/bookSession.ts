import { mdWordCount } from '../../shared/book/markdown/index.ts';
import { findItem } from '../../shared/book/structure/index.ts';
import type { ChapterEntry, ChapterPlace, PartEntry, Section } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import type { BookChange, StructureOp, StructureResult } from '../../shared/library/types.ts';
import { editorRuns } from '../ai/review/editorRuns.ts';
import { registerFlush, settlesInTime, trackSave, type Unsaved } from '../app/flush.ts';
import { IpcError, messageOf } from '../app/request.ts';
import { adoptedNotice, damagedNotice, recordNotice, savedElsewhereNotice } from './bookNotices.ts';
import { BookOnDisk, type DiskTools } from './bookOnDisk.ts';
import type { OpenedChapter } from './bookView.ts';
import type { RevealRequest } from './chapterEditorProps.ts';
import { chapterHead } from './chapterHead.ts';
import { enterBook, leaveBook } from './cloudPresence.ts';
import { changedPictures } from './pictures/pictureFiles.ts';
import type { ChapterEditorHandle } from './saving/chapterSaving.ts';
import { BookFind } from './search/findState.ts';
import { NovelText } from './search/novelText.ts';
import type { TypedAhead } from './typedAhead.ts';

interface BookTools extends DiskTools {
  /** Back to the bookshelf, where the book cannot be opened. */
  goShelf: () => void;
  /** Begins to take what is typed for a page that is not there yet. */
  typedAhead: () => TypedAhead;
  /** Settles once the writer presses no keys any more. */
  atRest: () => Promise<void>;
}

/** A chapter with comments opens with the panel that shows them, unless they take longer than this. */
const COMMENTS_MS = 1000;

/** What lies beside the chapters, and holds work of the writer's. */
const DATA_CHANGES: ReadonlySet<BookChange['type']> = new Set(['notes', 'sources', 'spelling', 'aiChecks', 'aiEditor']);

/** Stands for the id of a new chapter until it has one. */
const BEING_MADE = '+';

interface OpeningOptions {
  skipFlush?: boolean;
  reveal?: RevealRequest | undefined;
  /** What the writer types for the chapter until it is there. */
  typed?: TypedAhead;
  /** Where they go on, as `OpenedChapter` has it. */
  focus?: OpenedChapter['focus'];
}

/** A chapter on its way from the wish for it to its page. */
interface NewChapter {
  wish: string;
  id?: string | undefined;
  focus: 'title' | 'text';
  typed: TypedAhead;
  /** The pick that it opens for, unless the writer has picked something else since. */
  pick: number;
}

/**
 * One open book and the writer in it: which chapter is in the editor, and what follows when that changes or the book
 * does, here or on disk. It lives from `open` to `leave`.
 */
export class BookSession extends BookOnDisk {
  readonly #tools: BookTools;
  #editor: ChapterEditorHandle | null = null;
  #hasLeft = false;
  /** The chapter picked last, open or on its way; the number tells a later pick from an earlier one. */
  #picked: string | undefined;
  #picks = 0;
  /** How many chapters are on their way to be written in. */
  #awaited = 0;
  /** The new chapters that are not open yet, by the wish for them. */
  readonly #adding = new Map<string, NewChapter & { added: Promise<StructureResult | undefined> }>();
  /** Titles that are on their way to the record, by chapter or part. */
  readonly #newTitles = new Map<string, string>();
  readonly #toldOfFormat = new Set<boolean>();

  /** The search, which goes along from chapter to chapter, and the text that it looks through. */
  readonly find = new BookFind();
  readonly novel: NovelText;

  constructor(tools: BookTools) {
    super(tools);
    this.novel = new NovelText(tools.bookId, tools.request);
    this.#tools = tools;
  }

  /** Opens the book at a chapter, or where its main text begins. */
  async open(chapterId?: string): Promise<void> {
    this.#hasLeft = false;
    this.#picked = chapterId;
    const typed = this.#tools.typedAhead();
    typed.listen();
    try {
      await enterBook(this.request, this.bookId, (changes) => this.show(changes));
      const comments = this.comments.load();
      await this.loadBook({ open: true });
      await settlesInTime(comments, COMMENTS_MS);
    } catch (error) {
      void this.#keepTyped(undefined, typed);
      if (this.#hasLeft) return;
      this.notifyOfError(error);
      this.#tools.goShelf();
      return;
    }
    const { places } = this.getView();
    const first =
      places.find(({ chapter }) => chapter.id === this.#picked) ??
      places.find(({ section }) => section === 'body') ??
      places[0];
    const focus = first?.chapter.id === chapterId ? 'end' : 'text'; // who asks for a chapter has been there
    if (!this.#hasLeft) await this.openChapter(first?.chapter.id, { skipFlush: true, typed, focus });
    this.show({ isOpen: true });
    await this.#keepTyped(first?.chapter.id, typed);
    await this.tellOfOverwritten({ opens: true });
    await this.tellOfLostText({ opens: true });
  }

  /** The screen goes away; its editor hands over its own last edits. */
  leave(): void {
    this.#hasLeft = true;
    this.#remain(); // what was typed for a chapter on its way goes into its file
    void trackSave(this.comments.flush());
    leaveBook(this.request, this.bookId);
  }

  /** The writer has read that the book is open on another computer. */
  readonly dismissElsewhere = (): void => this.show({ elsewhere: null });

  /** Takes the live editor of the open chapter, as soon as there is one. */
  readonly holdEditor = (editor: ChapterEditorHandle | null): void => {
    this.#editor = editor;
  };

  /** The editor of a chapter, while that is the open one. */
  liveEditor(chapterId: string): ChapterEditorHandle | undefined {
    return (this.getView().chapter?.id === chapterId && this.#editor) || undefined;
  }

  /** Saves the open chapter, or keeps its text elsewhere; answers what is not in its file. */
  readonly flushEditor = async (): Promise<Unsaved[]> => (await this.#editor?.flush()) ?? [];

  /** The book is left: a new chapter that is on its way stays closed, and what was typed for it is written to its file. */
  readonly flushBook = (): Promise<Unsaved[]> => {
    if (this.#adding.size || this.#awaited) this.#remain();
    return this.flushEditor();
  };

  // The open chapter

  /** Another screen asks for a chapter of this book. */
  async requestChapter(id: string): Promise<void> {
    if (this.getView().book) await this.writeIn(id);
    else this.#picked = id;
  }

  /** The writer goes to a chapter to write in it: what they type from now on stands on its page. */
  writeIn(id: string, reveal?: RevealRequest): Promise<void> {
    return trackSave(this.#writeIn(id, reveal));
  }

  async #writeIn(id: string, reveal: RevealRequest | undefined): Promise<void> {
    if (id === this.getView().chapter?.id) {
      this.#editor?.goOn();
      return this.openChapter(id, { reveal });
    }
    const typed = this.#tools.typedAhead();
    typed.listen();
    this.#awaited++;
    await this.openChapter(id, { reveal, typed });
    this.#awaited--;
    await this.#keepTyped(id, typed);
  }

  /** What was typed for a page that did not come, or that the writer did not wait for, goes to the end of its file. */
  async #keepTyped(id: string | undefined, typed: Pick<TypedAhead, 'take'>): Promise<void> {
    const text = typed.take().trim().replace(/\n+/g, '\n\n');
    if (!text) return;
    const isElsewhere = id && id !== this.getView().chapter?.id;
    if (isElsewhere && (await this.writeToEnd(id, `${text}\n`))) return;
    // Only the notice has it.
    const onDismiss = registerFlush(async () => [{ what: 'what you typed before a chapter was open' }]);
    this.notify([
      `What you typed before ${this.#nameOf(id) ?? 'the chapter'} was open could not be saved: ${text}`,
      { kind: 'error', timeout: 0, onDismiss },
    ]);
  }

  /** Opens a chapter once the open one is saved, or none. Of several picked in quick succession, the last one opens. */
  async openChapter(
    id: string | undefined,
    { skipFlush = false, reveal, typed, focus: wanted = 'text' }: OpeningOptions = {},
  ): Promise<void> {
    const pick = this.#pick(id);
    const { chapter } = this.getView();
    if (id && id === chapter?.id) {
      if (reveal) this.show({ chapter: { ...chapter, reveal } });
      return;
    }
    if (!skipFlush) await this.flushEditor();
    if (pick !== this.#picks) return;
    if (!id) {
      this.#replaceEditor(undefined);
      return;
    }
    if (!this.getView().chapter) this.show({ isReading: true });
    try {
      const { md, missing } = await this.readChapter(id);
      if (pick !== this.#picks) return;
      if (missing) this.noteMissing(id);
      const { book, labels } = this.getView();
      const head = book && chapterHead(book.manifest, labels, id);
      if (!head) {
        this.#stay();
        return;
      }
      const made = [...this.#adding.values()].find((adding) => adding.id === id);
      if (made) this.#adding.delete(made.wish);
      // Who is in the text, or waits for this one, means to write on; not who has gone to a dialog since.
      const isAwaited = typed?.isListening() || this.#editor?.isInText();
      const focus = made?.focus ?? (isAwaited ? wanted : undefined);
      const before = [made?.typed, typed].map((ahead) => ahead?.take(true) ?? '').join('');
      this.#replaceEditor({ id, md, head, reveal, focus, typed: before });
    } catch (error) {
      if (pick !== this.#picks) return;
      const name = this.#nameOf(id);
      this.notify([messageOf(error), { kind: 'error', title: name && `${name} could not be opened` }]);
      this.#stay();
    }
  }

  /** What a notice calls a chapter. */
  #nameOf(id: string | undefined): string | undefined {
    const heading = id && this.getView().labels.get(id)?.heading;
    return heading ? `“${heading}”` : undefined;
  }

  #pick(id: string | undefined): number {
    this.#picked = id;
    return ++this.#picks;
  }

  #replaceEditor(chapter: OpenedChapter | undefined): void {
    this.#editor?.leaveField(); // the writer may have gone on there while the other chapter was read
    this.#editor = null; // the new one comes with the drawing that follows
    if (chapter) this.notePictures(chapter.id, chapter.md);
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

  /** The text of the open chapter cannot be shown: the book stays open without it. */
  readonly chapterFailed = (error: unknown): void => {
    console.error('The chapter could not be shown', error);
    const { chapter } = this.getView();
    if (!chapter) return;
    this.#pick(undefined);
    this.#replaceEditor(undefined);
    const message = `“${chapter.head.chapterLabel}” could not be shown. Its file is as it was, and the rest of the book is here.`;
    this.notify([message, { kind: 'error', timeout: 0 }]);
    void this.#keepTyped(chapter.id, { take: () => chapter.typed ?? '' });
  };

  /** Shows one use of a picture in its chapter. */
  revealPicture(picture: Omit<RevealRequest, 'tick'>): Promise<void> {
    return this.writeIn(picture.chapterId, { ...picture, tick: Date.now() });
  }

  /** The writer types on in the open chapter: they stay there, and one that is still on its way does not open. */
  readonly typesOn = (): void => {
    const { chapter, places } = this.getView();
    if (places.some((place) => place.chapter.id === chapter?.id)) this.#remain();
  };

  /** The open chapter stays, whichever one was picked since. */
  #remain(): void {
    this.#pick(this.getView().chapter?.id);
  }

  // The chapter tree

  override async applyStructureOp(op: StructureOp): Promise<StructureResult | undefined> {
    // The file may be moved or renamed.
    if (op.type === 'remove' || op.type === 'update') await this.flushEditor();
    return super.applyStructureOp(op);
  }

  /** Gives a chapter or part another title; answers nothing when that failed, which the writer is told. */
  async rename(id: string, title: string): Promise<StructureResult | undefined> {
    this.#newTitles.set(id, title);
    const answer = await this.applyStructureOp({ type: 'update', id, title });
    if (this.#newTitles.get(id) === title) this.#newTitles.delete(id);
    return answer;
  }

  /** The title of a chapter or part as the writer last gave it, be it stored or not. */
  titleOf({ id, title }: ChapterEntry | PartEntry): string {
    return this.#newTitles.get(id) ?? textOf(title);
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
      const focus = this.getView().places.length ? 'text' : 'title';
      const made: NewChapter = { wish, focus, typed: this.#tools.typedAhead(), pick: 0 };
      adding = Object.assign(made, { added: trackSave(this.#add(op, made)) });
      this.#adding.set(wish, adding);
    }
    adding.pick = this.#pick(BEING_MADE);
    adding.typed.listen();
    return adding.added;
  }

  /** The new chapter opens with what was typed for it, unless the writer has gone on to another one since. */
  async #add(op: StructureOp, made: NewChapter): Promise<StructureResult | undefined> {
    const reply = await this.applyStructureOp(op);
    made.id = reply?.created?.id;
    const isAwaited = () => made.pick === this.#picks || this.#picked === made.id;
    // Again, when it was wished for or picked once more while it was read.
    while (made.id && isAwaited() && this.getView().chapter?.id !== made.id) await this.openChapter(made.id);
    if (made.pick === this.#picks) this.#stay();
    this.#adding.delete(made.wish);
    await this.#keepTyped(made.id, made.typed); // the writer has gone on, or there is no new chapter
    return reply;
  }

  /** Removes a chapter. Where it was the open one, the writer goes on with the one that took its place. */
  async removeChapter(id: string): Promise<void> {
    const at = this.getView().places.findIndex(({ chapter }) => chapter.id === id);
    await this.applyStructureOp({ type: 'remove', id });
    await this.#replaceGone((places) => places[at] ?? places.at(-1));
  }

  /** Removes a part, and those of its chapters that `chapters` names. */
  async removePart(id: string, chapters: string[] = []): Promise<void> {
    const going = chapters.length > 0 && { chapters };
    await this.applyStructureOp({ type: 'remove', id, keepChapters: !going, ...going });
    await this.#replaceGone();
  }

  /**
   * Goes on in another chapter when another program took the open one out of the book. Its file may be gone with it.
   * Nobody has asked for that when there is a `settled`, which ends a time in which the page stays. Whoever is on it then keeps
   * it, or the rest of their sentence would land in the other chapter.
   */
  async #replaceLost(settled?: () => Promise<void>): Promise<void> {
    if (this.#isLost()) {
      this.#editor?.externalUpdate('', { missing: true });
      await settled?.();
      if (this.#hasLeft) return;
      if (settled && this.#editor?.isWrittenOn()) {
        if (this.#isLost()) this.#editor.externalUpdate('', { missing: true, removed: true });
        return;
      }
    }
    await this.#replaceGone();
  }

  /** The open chapter is not in the book any more. */
  #isLost(): boolean {
    const { places, chapter } = this.getView();
    return chapter !== undefined && !places.some((place) => place.chapter.id === chapter.id);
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
      this.notifyOfError(error);
      return;
    }
    await this.#replaceLost();
    await this.#rereadChapter();
  }

  async #rereadChapter(): Promise<void> {
    const id = this.getView().chapter?.id;
    const text = id && (await this.readChapter(id).catch(() => undefined));
    if (text && id === this.getView().chapter?.id) this.#editor?.externalUpdate(text.md, text);
  }

  /** Takes in what other programs or cloud sync did to the book. */
  async takeChange(change: BookChange, { isEditingDetails = false } = {}): Promise<void> {
    if (change.bookId !== this.bookId) return;
    void this.tellOfLostText();
    if (change.type === 'chapter') this.#takeChapter(change);
    else if (change.type === 'chapter-missing') this.#takeMissing(change.chapterId);
    else if (change.type === 'manifest') await this.#takeRecord(change.adopted ?? [], isEditingDetails);
    else if (change.type === 'notes') await this.comments.load();
    else if (change.type === 'sources') await this.citations.loadSources();
    else if (change.type === 'spelling') await this.spelling.reload();
    else if (change.type === 'aiChecks') await this.loadBook().catch(() => {});
    else if (change.type === 'aiEditor') await editorRuns.reloadEditorRuns(this.bookId);
    else if (change.type === 'sync-copies') this.tellOfSyncCopies(change.files);
    else if (change.type === 'picture') {
      changedPictures.note(this.bookId, change.file);
      this.picturesChanged();
    }
    if (DATA_CHANGES.has(change.type)) await this.tellOfOverwritten();
  }

  #takeChapter({ chapterId, md, encoding, unsure = false }: Extract<BookChange, { type: 'chapter' }>): void {
    this.chapterSaved(chapterId, md, mdWordCount(md));
    if (chapterId === this.getView().chapter?.id) this.#editor?.externalUpdate(md);
    if (!encoding || this.#toldOfFormat.has(unsure)) return;
    this.#toldOfFormat.add(unsure);
    this.notify(savedElsewhereNotice(this.getView().labels.get(chapterId)?.heading, unsure));
  }

  #takeMissing(chapterId: string): void {
    this.noteMissing(chapterId);
    if (chapterId !== this.getView().chapter?.id) return;
    this.#editor?.externalUpdate('', { missing: true });
    this.notify([
      'The file for this chapter was deleted on disk. It will be recreated the next time the chapter is saved.',
      { kind: 'error' },
    ]);
  }

  async #takeRecord(adopted: string[], isEditingDetails: boolean): Promise<void> {
    const { isOpen } = this.getView();
    const wasLost = this.#isLost();
    try {
      const news = await this.loadBook();
      const isTold = await this.tellOfOverwritten();
      // While the book opens, nothing is news yet; the dialog for its details takes changes in itself.
      const isNews = isOpen && !isEditingDetails && !isTold;
      const notice = adopted.length ? adoptedNotice(adopted) : isNews && recordNotice(news);
      if (notice) this.notify(notice);
    } catch (error) {
      if (error instanceof IpcError && error.code === 'BAD_MANIFEST') this.notify(damagedNotice(error.message));
      else this.notifyOfError(error);
      return;
    }
    if (wasLost && !this.#isLost()) await this.#rereadChapter(); // it is back
    await this.#replaceLost(this.#tools.atRest);
  }
}
