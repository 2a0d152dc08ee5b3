import type { Editor } from '@tiptap/core';
import type { UnkeptFormat } from '../../../shared/book/markdown/index.ts';
import type { Unsaved } from '../../app/flush.ts';
import type { LeftChapter } from './leftChapters.ts';
import type { KeepingTools } from './unsavedText.ts';

/** `removed`: another program took the chapter out of the book, so its text has no file. */
type SaveState = 'saved' | 'dirty' | 'saving' | 'error' | 'removed' | 'conflict';

/** What the chapter's screen shows of its saving. A new object whenever anything in it changes. */
export interface SavingView {
  state: SaveState;
  /** When the last save succeeded. */
  savedAt?: Date;
  /** The text on disk of a conflict that the writer has not settled. */
  conflict?: { md: string } | undefined;
  /** The writer's answer to the conflict is being carried out. */
  settling: boolean;
  /** The formatting of the text on disk that the editor cannot keep. */
  unkept: readonly UnkeptFormat[];
  /** There is more of it than the writer has been told of. */
  warnsOfFormats: boolean;
}

/** How a text from disk is taken in. What `chapter:read` answers fits as it is. */
export interface ExternalUpdateOptions {
  /** Keep the text that was on disk before among the versions; on by default. */
  keepOld?: boolean;
  /** The file is gone: the editor keeps its text, and the next save writes the file again. */
  missing?: boolean;
  /** So is the chapter's place in the book, which the writer, who stays on its page, is told. */
  removed?: boolean;
}

/** What the book screen holds of the open chapter. */
export interface ChapterEditorHandle {
  /** Saves what is not saved, or keeps it elsewhere; answers what is not in the chapter's file. Never fails. */
  flush(): Promise<Unsaved[]>;
  /** Has the page's title or caption hand over what is typed there, as when the writer leaves it. */
  leaveField(): void;
  /** The cursor is in the text. */
  isInText(): boolean;
  /** The cursor is in the text, or in a field of its page. */
  isWrittenOn(): boolean;
  /** Puts the cursor back into the text, where it was. */
  goOn(): void;
  /** The chapter's text on disk may have changed to `md`. */
  externalUpdate(md: string, options?: ExternalUpdateOptions): void;
  isDirty(): boolean;
  editor: Editor;
}

/** The live editor, as far as saving needs it. */
export interface LiveText {
  toMarkdown(): string;
  /** The same of the text as it is now, worked out when it is first asked for. */
  snapshot(): () => string;
  /** Shows another text. It is no edit and no step to undo; the cursor and the scrolling stay where they can. */
  replaceWith(md: string): void;
}

/** What lies over the text and is stored beside it, such as comments. Saving works the same without. */
export interface TextLayers {
  /** Stores at once what is waiting to be stored. */
  flush?(): Promise<unknown>;
  /** The text was written, so that passages can be taken down as they read now. */
  textSaved?(): void;
  /** After each save, also one that found nothing to write, and when the chapter is left. */
  store?(): void;
  /** Before another text is shown; the answer lays the layers over that one. */
  noteBeforeReload?(): () => void;
}

export interface ChapterSavingOptions extends KeepingTools {
  initialMd: string;
  /** What the editor shows in place of `initialMd`, since the chapter was left with it and it is not saved yet. */
  left?: LeftChapter | undefined;
  text: LiveText;
  layers?: TextLayers;
  autosaveSeconds: () => number;
  /** Holds a save that nobody asked for back for a moment, while the writer types. */
  whenIdle?: (save: () => void) => void;
  onSaved: (chapterId: string, md: string, words: number) => void;
}
