import type { UnkeptFormat } from '../../shared/book/markdown/index.ts';

export type SaveState = 'saved' | 'dirty' | 'saving' | 'error' | 'conflict';

/** What the chapter's screen shows of its saving. A new object whenever anything in it changes. */
export interface SavingView {
  state: SaveState;
  /** When the last save succeeded. */
  savedAt?: Date | undefined;
  /** The text on disk of a conflict that the writer has not settled. */
  conflict?: { md: string } | undefined;
  /** The formatting of the text on disk that the editor cannot keep. */
  unkept: readonly UnkeptFormat[];
}

/** How a text from disk is taken in. What `chapter:read` answers fits as it is. */
export interface ExternalUpdateOptions {
  /** Keep the text that was on disk before among the versions; on by default. */
  keepOld?: boolean;
  /** The file is gone: the editor keeps its text, and the next save writes the file again. */
  missing?: boolean;
}

/** What the book screen holds of the open chapter. */
export interface ChapterEditorHandle {
  /** Saves what is not saved, or keeps it elsewhere. Never fails. */
  flush(): Promise<void>;
  /** The chapter's text on disk may have changed to `md`. */
  externalUpdate(md: string, options?: ExternalUpdateOptions): void;
  isDirty(): boolean;
}

/** The last saves of editors that are gone, by book and chapter. */
const leaving = new Map<string, Promise<unknown>>();

/** Settles once the last edits of a chapter that was left are on disk or kept elsewhere. Wait for it before reading. */
export async function chapterLeft(bookId: string, chapterId: string): Promise<void> {
  await leaving.get(`${bookId}:${chapterId}`);
}
