import type {
  AiImportChoices,
  AiImportPlan,
  AiImportResult,
  SheetImportChoices,
  SheetImportPlan,
} from '../../shared/characters/answers.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import type { Library } from '../library/index.ts';
import type { QueueToken } from '../library/queue.ts';
import { LibraryError } from '../libraryError.ts';
import { doAiImportCommit } from './aiImport/commit.ts';
import { aiImportRead, type OpenAiImport } from './aiImport/plan.ts';
import type { AiImportSource } from './aiImport/readReply.ts';
import { doCreateCharacter, doDeleteCharacter, doWriteCharacter, getMembers, getSet, readCharacter } from './casts.ts';
import { inside, outside, type Reach, type Turn } from './core/reach.ts';
import { doScopeForBook, doUpdateSettings, resolve, seriesOfBook } from './core/scopes.ts';
import { allSeries, locateSeries } from './core/seriesFiles.ts';
import { CastReading } from './foreignCasts.ts';
import { doMergeBook, mergePreview } from './merge.ts';
import { doKeepOtherVersion, doWriteNotes, readNotes } from './notes.ts';
import { doRemovePortrait, doSavePortrait, mainPortrait, portraitFile, portraitSlot } from './portraits.ts';
import { doWritePrompts } from './promptFiles.ts';
import { doBookRenamed } from './retitle.ts';
import { listSeries, sharedDictionaryOf, suggestedSeries } from './series/list.ts';
import { doAddBookToSeries, doRemoveBookFromSeries, doSetBookNumber } from './series/membership.ts';
import {
  doCreateSeries,
  doDeleteSeries,
  doFollowSeriesName,
  doRenameSeries,
  doSetBookOrder,
  doSetNumbering,
  doSetSeriesPage,
  doShare,
} from './series/records.ts';
import { doImportCommit, exportSheet, importKind, importRead, type OpenSheetImport } from './sheets.ts';
import { aiChapters, aiUpload } from './upload.ts';
import { checkCast, writingSet } from './writing.ts';

/**
 * The casts and series of a bookshelf. Nothing is kept in memory: each operation reads the folders anew. What changes
 * files is `queued` and runs in the library's one queue; a body in the queue calls other bodies, which take its turn.
 */
export class CharacterStore {
  readonly #library: Library;
  #sheetImport: OpenSheetImport | undefined;
  #aiImport: OpenAiImport | undefined;
  readonly #reading = new CastReading();

  constructor(library: Library) {
    this.#library = library;
  }

  #read<Args extends unknown[], Result>(operation: (reach: Reach, ...args: Args) => Result) {
    return (...args: Args): Result => operation(outside(this.#library), ...args);
  }

  #queued<Args extends unknown[], Result>(operation: (turn: Turn, ...args: Args) => Promise<Result>) {
    return (...args: Args): Promise<Result> =>
      this.#library.serial((token) => operation(inside(this.#library, token), ...args));
  }

  #direct<Args extends unknown[], Result>(operation: (library: Library, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this.#library, ...args);
  }

  readonly resolve = this.#read(resolve);
  readonly seriesOfBook = this.#read(seriesOfBook);
  readonly allSeries = this.#direct(allSeries);
  readonly locateSeries = this.#direct(locateSeries);
  readonly scopeForBook = this.#queued(doScopeForBook);
  readonly updateSettings = this.#queued(doUpdateSettings);

  readonly listSeries = this.#direct(listSeries);
  readonly suggestedSeries = this.#direct(suggestedSeries);
  readonly createSeries = this.#queued(doCreateSeries);
  readonly renameSeries = this.#queued(doRenameSeries);
  readonly followSeriesName = this.#queued(doFollowSeriesName);
  readonly deleteSeries = this.#queued(doDeleteSeries);
  readonly share = this.#queued(doShare);
  readonly setNumbering = this.#queued(doSetNumbering);
  readonly setSeriesPage = this.#queued(doSetSeriesPage);
  readonly setBookOrder = this.#queued(doSetBookOrder);
  readonly addBookToSeries = this.#queued(doAddBookToSeries);
  readonly removeBookFromSeries = this.#queued(doRemoveBookFromSeries);
  readonly setBookNumber = this.#queued(doSetBookNumber);
  readonly mergePreview = this.#read(mergePreview);
  readonly mergeBook = this.#queued(doMergeBook);

  readonly getSet = this.#read(getSet);
  readonly getMembers = this.#read(getMembers);
  readonly readCharacter = this.#read(readCharacter);
  readonly createCharacter = this.#queued(doCreateCharacter);
  readonly writeCharacter = this.#queued(doWriteCharacter);
  readonly deleteCharacter = this.#queued(doDeleteCharacter);
  readonly readNotes = this.#read(readNotes);
  readonly writeNotes = this.#queued(doWriteNotes);
  readonly keepOtherVersion = this.#queued(doKeepOtherVersion);
  readonly writingSet = this.#direct(writingSet);
  readonly checkCast = this.#direct(checkCast);

  readonly portraitFile = this.#read(portraitFile);
  readonly mainPortrait = this.#read(mainPortrait);
  readonly portraitSlot = this.#read(portraitSlot);
  readonly savePortrait = this.#queued(doSavePortrait);
  readonly removePortrait = this.#queued(doRemovePortrait);

  readonly writePrompts = this.#queued(doWritePrompts);
  readonly aiChapters = this.#direct(aiChapters);
  readonly aiUpload = this.#direct(aiUpload);

  readonly importKind = importKind;
  readonly exportSheet = this.#read(exportSheet);

  /** The window for which something was being read is gone. */
  stopReading(): void {
    this.#reading.stop();
  }

  /** Reads a sheet for the import window. One import is open at a time: this one takes the place of any other. */
  async importRead(scope: SetScope, file: string): Promise<SheetImportPlan> {
    const { open, plan } = await importRead(outside(this.#library), this.#reading, scope, file);
    this.#sheetImport = open;
    return plan;
  }

  /** Commits the open import. When that fails it stays open, and can be committed again. */
  importCommit(token: string, choices?: SheetImportChoices): Promise<{ added: number; scope: SetScope }> {
    return this.#library.serial(async (turn) => {
      const open = this.#sheetImport;
      if (open?.token !== token)
        throw new LibraryError('STALE', 'This import is no longer open. Choose the file again.');
      const result = await doImportCommit(inside(this.#library, turn), open, choices);
      if (this.#sheetImport === open) this.#sheetImport = undefined;
      return result;
    });
  }

  /** Reads what an AI gave back, for the review; it takes the place of what was read before. */
  async aiImportRead(scope: SetScope, source: AiImportSource): Promise<AiImportPlan> {
    const { open, plan } = await aiImportRead(outside(this.#library), this.#reading, scope, source);
    this.#aiImport = open;
    return plan;
  }

  /** Saves what the writer chose in the review. It stays open when that fails as a whole. */
  aiImportCommit(token: string, choices?: AiImportChoices): Promise<AiImportResult> {
    return this.#library.serial(async (turn) => {
      const open = this.#aiImport;
      if (open?.token !== token)
        throw new LibraryError('STALE', 'This import is no longer open. Read the AI’s result again.');
      const result = await doAiImportCommit(inside(this.#library, turn), open, choices);
      if (this.#aiImport === open) this.#aiImport = undefined;
      return result;
    });
  }

  /** For the library, from inside the turn in which it renames a book. */
  doBookRenamed(token: QueueToken, bookId: string, oldTitle: string, newTitle: string): Promise<void> {
    return doBookRenamed(inside(this.#library, token), bookId, oldTitle, newTitle);
  }

  /** Work inside the queue passes its token; what it knows of the library demands one. */
  sharedDictionaryOf(bookId: string, token?: QueueToken): ReturnType<typeof sharedDictionaryOf> {
    return sharedDictionaryOf(token ? inside(this.#library, token) : outside(this.#library), bookId);
  }
}
