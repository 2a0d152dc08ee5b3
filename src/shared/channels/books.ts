import type { EditorRun } from '../ai/types.ts';
import type { FlatDetails } from '../book/bookDetails/index.ts';
import type { ChapterRef } from '../book/markdown/readerNotes.ts';
import type { SpellingChange } from '../book/spelling/index.ts';
import type {
  AiCheck,
  AiCheckPassage,
  BookNotes,
  Manifest,
  SourcesData,
  SpellingData,
  StickyNote,
} from '../book/types.ts';
import type { Canceled } from '../export/types.ts';
import type {
  BookList,
  BookPictures,
  BookTexts,
  ChapterSaveOptions,
  ChapterSaveResult,
  ChapterText,
  DateConversion,
  DateConversionOptions,
  DateEntrySummary,
  KeptEdits,
  KeptTextInfo,
  NameStatus,
  NewBook,
  OpenedBook,
  OverwrittenData,
  PictureInfo,
  SceneBreakSummary,
  StoredPicture,
  StructureOp,
  StructureResult,
  TextVersions,
} from '../library/types.ts';
import type { CslStyle, OtherSources, ReferenceCount } from '../references/types.ts';
import { request } from './define.ts';

/** Changes to what readers are told of pictures, by path: an empty text marks a decorative one, null takes a text away. */
type DescribedPictures = { pictureDescriptionChanges: Record<string, string | null> };

/** The bookshelf's list, books, chapters and what lies beside them. Ids come first. */
export const bookRequests = {
  'library:list': request<() => BookList>(),
  'library:nameStatus': request<(title: string, exceptId?: string) => NameStatus>(),
  /** The book's folder, or the bookshelf's without an id. */
  'library:openFolder': request<(id?: string) => boolean>(),

  'book:create': request<(book: NewBook) => Manifest>({ writes: 'newBook' }),
  'book:get': request<(id: string) => OpenedBook>(),
  'book:open': request<(id: string) => OpenedBook>(),
  /** What other programs wrote over, to be told the writer once; `opens` as the book opens. */
  'book:overwritten': request<(id: string, opens?: boolean) => OverwrittenData[]>(),
  /**
   * The chapters from which another program has taken whole paragraphs of the writer's, to be told once as well. Answered as
   * the book opens, else when it was not asked again for a minute.
   */
  'book:overwrittenTexts': request<(id: string, opens?: boolean) => OverwrittenData[]>(),
  'book:rename': request<(id: string, title: string) => Manifest>({ writes: 'book', prompts: 'setOfBook' }),
  'book:clone': request<(id: string, title: string) => Manifest>({ writes: 'newBook' }),
  'book:archive': request<(id: string) => unknown>({ writes: 'book' }),
  'book:restore': request<(id: string, title?: string) => unknown>({ writes: 'book' }),
  /** False when the writer was asked whether to delete it for good, and said no. */
  'book:delete': request<(id: string) => boolean>({ untilDone: true }),
  'book:pin': request<(id: string, on: boolean) => { pinned: string }>({ writes: 'book' }),
  'book:updateMeta': request<
    (id: string, patch: Partial<FlatDetails> | DescribedPictures, options?: { base?: Partial<FlatDetails> }) => Manifest
  >({ writes: 'book' }),
  'book:structure': request<(id: string, change: StructureOp) => StructureResult>({ writes: 'book' }),
  /** Leaves out the texts whose versions the window names: it has them. */
  'book:allText': request<(id: string, known?: Record<string, string>) => BookTexts & TextVersions>(),

  'chapter:read': request<(id: string, chapterId: string) => ChapterText>(),
  'chapter:write': request<
    (id: string, chapterId: string, md: string, options?: ChapterSaveOptions) => ChapterSaveResult
  >({ writes: 'book' }),
  /**
   * Answers the copy's path, or an empty text when none was made. Of "unsaved" text the writer is told again when the
   * window next opens, by the names given here.
   */
  'chapter:keepVersion': request<
    (id: string, chapterId: string, text: string, reason: string, about?: KeptTextInfo) => string
  >({ untilDone: true }),
  /** The unsaved text to tell of as a book opens; without an id, that of books that cannot be opened. */
  'keptEdits:list': request<(id?: string) => KeptEdits[]>(),
  'keptEdits:forget': request<(id: string, path: string) => unknown>({ untilDone: true }),

  'book:notes:get': request<(id: string) => BookNotes>(),
  'book:notes:set': request<
    (id: string, chapterId: string, notes: StickyNote[], base?: StickyNote[] | null) => StickyNote[]
  >({ writes: 'book' }),
  'book:recordAiCheck': request<(id: string, chapterId: string, check: Omit<AiCheck, 'date'>) => AiCheck>({
    writes: 'book',
  }),
  'book:saveAiHighlights': request<
    (id: string, chapterId: string, checkDate: string, passages: AiCheckPassage[]) => AiCheck | null
  >({ writes: 'book' }),
  'book:editorRuns:get': request<(id: string) => Record<string, EditorRun>>(),
  'book:editorRuns:set': request<(id: string, chapterId: string, run: EditorRun | null) => boolean>({ writes: 'book' }),

  'spell:dictionary': request<(variant: string) => { variant: string; aff: string; dic: string }>(),
  'spell:get': request<(id: string) => SpellingData>(),
  'spell:update': request<(id: string, change: SpellingChange) => SpellingData>({ writes: 'book', series: 'shared' }),

  'book:sources:get': request<(id: string) => SourcesData>(),
  'book:sources:set': request<
    (id: string, data: Pick<SourcesData, 'sources'>, base?: Pick<SourcesData, 'sources'> | null) => SourcesData
  >({ writes: 'book' }),
  'book:sources:others': request<(id: string) => OtherSources[]>(),
  'book:references:count': request<(id: string) => ReferenceCount>(),
  /** By chapter id. */
  'book:references:citations': request<(id: string) => Record<string, ChapterRef[]>>(),
  'references:style': request<(format: string, language: string) => CslStyle>(),

  /** Without a file the writer is asked for one. */
  'book:setCover': request<(id: string, file?: string) => Manifest | Canceled>({ writes: 'book' }),
  'book:removeCover': request<(id: string) => Manifest>({ writes: 'book' }),
  /** Its bytes, or where another book has it. */
  'book:addImage': request<
    (id: string, picture: Uint8Array | { bookId: string; src: string }, name?: string) => StoredPicture
  >({ writes: 'book' }),
  'book:imageInfo': request<(id: string, src: string) => PictureInfo | null>(),
  'book:pictures': request<(id: string) => BookPictures>(),

  'book:sceneBreaks:scan': request<(id: string) => SceneBreakSummary>(),
  'book:sceneBreaks:convert': request<
    (id: string, direction: 'toStandard' | 'toEscaped') => { converted: number; chapters: number }
  >({ writes: 'book' }),
  'book:dates:scan': request<(id: string) => DateEntrySummary>(),
  'book:dates:convert': request<(id: string, options?: DateConversionOptions) => DateConversion>({ writes: 'book' }),
  'book:dates:prompt': request<(id: string, on: boolean) => { prompt: boolean }>({ writes: 'book' }),
};
