import { ensure } from '../agentGuide.ts';
import { CharacterStore } from '../characters/index.ts';
import { listBooks } from './bookCards.ts';
import { Bookshelf } from './bookshelf.ts';
import { _writeChapter, loadAllChapters, readChapter } from './chapters/chapterText.ts';
import { openBook } from './chapters/opening.ts';
import { _adoptOrphans } from './chapters/orphans.ts';
import { _structureOp } from './chapters/structure.ts';
import {
  _convertDateEntries,
  _convertSceneBreaks,
  _setDatePrompt,
  scanDateEntries,
  scanSceneBreaks,
} from './chapters/textOps.ts';
import { keepEditorText } from './copies/editorCopies.ts';
import { forgetKeptEdits, overwrittenData, UncopiedTexts } from './copies/index.ts';
import { keptEdits } from './copies/keptEdits.ts';
import { overwrittenTexts } from './copies/overwrittenTexts.ts';
import { _archiveBook, _cloneBook, _createBook, _deleteBook, _renameBook, _restoreBook } from './lifecycle.ts';
import { locate } from './locate.ts';
import { _replaceManuscript } from './manuscript/replaceManuscript.ts';
import { nameStatus } from './nameStatus.ts';
import { bookForPath } from './paths.ts';
import { addImage, bookPictures, imageFile, imageInfo, readImage } from './pictures/bookPictures.ts';
import { _removeCover, _setCover, chooseCover, coverFile } from './pictures/cover.ts';
import { type QueueToken, SerialQueue } from './queue.ts';
import { _recordPcn, _updateMeta } from './record/details.ts';
import { readManifest } from './record/manifest.ts';
import { isReachable } from './shelfFolder.ts';
import {
  _recordAiCheck,
  _removeIndexEntry,
  _saveAiHighlights,
  _saveEditorRun,
  _saveIndex,
  _saveNotes,
  _saveSources,
  _updateSpelling,
  getNotes,
  getSources,
  getSpelling,
  readEditorRuns,
  readIndex,
} from './sideFiles/index.ts';
import { setLastChapter } from './stats.ts';
import { _setPinned, getBook } from './summary.ts';
import { isSelfWrite } from './trackedWrites.ts';

export { MANIFEST } from '../../shared/book/record.ts';
export { hasChapterFiles } from './adoptFolder.ts';
export type { BookLocation, BookshelfOptions } from './bookshelf.ts';
export { Bookshelf } from './bookshelf.ts';
export { requireAllRead } from './chapters/unread.ts';
export { contentHash } from './contentHash.ts';
export type { LibraryHost } from './host.ts';
export { folderNameFor } from './names.ts';
export { ARCHIVE } from './paths.ts';
export type { QueueToken } from './queue.ts';
export { decodeOptions } from './record/manifest.ts';

/**
 * The one object for the bookshelf on disk. Each operation is a function of a file in this folder.
 *
 * Operations that change a book's files are `queued`: they take the `Bookshelf` and a token of the queue, one after the
 * other. The others are `direct`, run at once, and may take the whole `Library`. From inside the queue only the
 * functions with a token can be reached, so no operation waits for a turn that comes after its own.
 */
export class Library extends Bookshelf {
  readonly #queue = new SerialQueue();
  /** Ends with all that is being changed or opened. */
  #atWork: Promise<unknown> = Promise.resolve();
  override readonly characters = new CharacterStore(this);
  override readonly uncopied = new UncopiedTexts(this);

  /** Runs a change after every change asked for before it, across all books, casts and cloud sync. */
  serial<Result>(body: (token: QueueToken) => Result | Promise<Result>): Promise<Result> {
    return this.#noted(this.#queue.run(body));
  }

  /** Looks at the bookshelf's files between two changes, none of which waits for it. */
  observe(look: () => Promise<() => void>): Promise<void> {
    return this.#queue.observe(look);
  }

  /**
   * Waits until what is being saved or opened is done: work that has time lets the writer go first with it. It does not wait
   * longer than a second for a program that changes one thing after the other.
   */
  async idle(): Promise<void> {
    const end = performance.now() + 1000;
    for (let seen: unknown; seen !== this.#atWork && performance.now() < end; await new Promise(setImmediate)) {
      seen = this.#atWork;
      await seen;
    }
  }

  #noted<Result>(work: Promise<Result>): Promise<Result> {
    this.#atWork = Promise.allSettled([this.#atWork, work]).then(() => {}); // keeps no result
    return work;
  }

  #direct<Args extends unknown[], Result>(operation: (library: Library, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this, ...args);
  }

  #queued<Args extends unknown[], Result>(
    operation: (shelf: Bookshelf, token: QueueToken, ...args: Args) => Promise<Result>,
  ) {
    return (...args: Args): Promise<Result> => this.serial((token) => operation(this, token, ...args));
  }

  readonly ensure = this.#direct(ensure);
  readonly isReachable = this.#direct(isReachable);
  readonly listBooks = this.#direct(listBooks);
  readonly locate = this.#direct(locate);
  readonly nameStatus = this.#direct(nameStatus);
  readonly readManifest = readManifest;
  readonly isSelfWrite = this.#direct(isSelfWrite);
  readonly bookForPath = this.#direct(bookForPath);

  readonly createBook = this.#queued(_createBook);
  readonly renameBook = this.#queued(_renameBook);
  readonly cloneBook = this.#queued(_cloneBook);
  readonly archiveBook = this.#queued(_archiveBook);
  readonly restoreBook = this.#queued(_restoreBook);
  readonly deleteBook = this.#queued(_deleteBook);
  readonly setPinned = this.#queued(_setPinned);
  readonly updateMeta = this.#queued(_updateMeta);
  readonly recordPcn = this.#queued(_recordPcn);
  readonly replaceManuscript = this.#queued(_replaceManuscript);

  readonly getBook = this.#direct(getBook);
  readonly overwrittenData = this.#direct(overwrittenData);
  readonly overwrittenTexts = this.#direct(overwrittenTexts);
  readonly openBook = this.#direct(openBook);
  readonly adoptOrphans = this.#queued(_adoptOrphans);
  readonly structureOp = this.#queued(_structureOp);

  readonly readChapter = (id: string, chapterId: string): ReturnType<typeof readChapter> =>
    this.#noted(readChapter(this, id, chapterId));
  readonly writeChapter = this.#queued(_writeChapter);
  readonly loadAllChapters = this.#direct(loadAllChapters);
  readonly keepEditorText = this.#direct(keepEditorText);
  readonly keptEdits = this.#direct(keptEdits);
  readonly forgetKeptEdits = this.#direct(forgetKeptEdits);

  readonly getNotes = this.#direct(getNotes);
  readonly saveNotes = this.#queued(_saveNotes);
  readonly getSources = this.#direct(getSources);
  readonly saveSources = this.#queued(_saveSources);
  readonly getSpelling = this.#direct(getSpelling);
  readonly updateSpelling = this.#queued(_updateSpelling);
  readonly readEditorRuns = this.#direct(readEditorRuns);
  readonly saveEditorRun = this.#queued(_saveEditorRun);
  readonly recordAiCheck = this.#queued(_recordAiCheck);
  readonly saveAiHighlights = this.#queued(_saveAiHighlights);
  readonly readIndex = this.#direct(readIndex);
  readonly saveIndex = this.#queued(_saveIndex);
  readonly removeIndexEntry = this.#queued(_removeIndexEntry);
  readonly setLastChapter = this.#direct(setLastChapter);

  readonly addImage = this.#direct(addImage);
  readonly imageFile = this.#direct(imageFile);
  readonly readImage = this.#direct(readImage);
  readonly imageInfo = this.#direct(imageInfo);
  readonly bookPictures = this.#direct(bookPictures);

  readonly coverFile = this.#direct(coverFile);
  readonly setCover = this.#queued(_setCover);
  readonly removeCover = this.#queued(_removeCover);
  readonly chooseCover = this.#direct(chooseCover);

  readonly scanSceneBreaks = this.#direct(scanSceneBreaks);
  readonly convertSceneBreaks = this.#queued(_convertSceneBreaks);
  readonly scanDateEntries = this.#direct(scanDateEntries);
  readonly convertDateEntries = this.#queued(_convertDateEntries);
  readonly setDatePrompt = this.#queued(_setDatePrompt);
}
