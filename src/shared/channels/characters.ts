import type { AiModel, AiResult } from '../ai/types.ts';
import type { SeriesNumbering } from '../book/types.ts';
import type {
  AiImportChoices,
  AiImportPlan,
  AiImportResult,
  AiUploadRequest,
  CastList,
  CastMember,
  GuardedSave,
  MergeDecision,
  MergePreview,
  NewCharacter,
  NewSeriesSettings,
  PortraitRequest,
  ReadEntry,
  RunEstimate,
  RunRequest,
  SavedUpload,
  SeriesInfo,
  SeriesPageChange,
  SeriesPlace,
  SettingsPatch,
  SharedParts,
  SheetImportChoices,
  SheetImportPlan,
  ShownPicture,
  SuggestedSeries,
  WritingCast,
  WrittenEntry,
} from '../characters/answers.ts';
import type { SeriesManifest, SetScope, SetSettings } from '../characters/types.ts';
import { request } from './define.ts';

/** Casts of characters: entries, notes pages, portraits, sheets, and help from AI. */
export const characterRequests = {
  'characters:scope': request<(bookId: string) => SetScope>(),
  'characters:set': request<(scope: SetScope) => CastList>(),
  /** Of those asked for, the people who are there. */
  'characters:members': request<(scope: SetScope, ids: string[]) => CastMember[]>(),
  'characters:read': request<(scope: SetScope, id: string) => ReadEntry>(),
  'characters:write': request<(scope: SetScope, id: string, text: string, options?: GuardedSave) => WrittenEntry>({
    writes: 'set',
  }),
  'characters:create': request<(scope: SetScope, fields: NewCharacter) => ReadEntry>({ writes: 'set' }),
  'characters:delete': request<(scope: SetScope, id: string) => unknown>({ writes: 'set' }),
  /** Answers null for a page that has no file. */
  'characters:notesRead': request<(scope: SetScope, page: string) => string | null>(),
  'characters:notesWrite': request<
    (scope: SetScope, page: string, text: string, options?: GuardedSave) => { text: string }
  >({ writes: 'set' }),
  'characters:settings': request<(scope: SetScope, patch: SettingsPatch) => SetSettings>({
    writes: 'set',
    prompts: 'set',
  }),
  'characters:writing': request<(bookId: string) => WritingCast>(),

  'characters:importPick': request<() => string | null>(),
  'characters:importKind': request<(file: string) => 'ai' | 'sheet'>(),
  'characters:importRead': request<(scope: SetScope, file: string) => SheetImportPlan>(),
  /** Ends the reading of a sheet or of an AI's reply for which nobody waits any more. */
  'characters:importStop': request<() => void>(),
  'characters:importCommit': request<
    (token: string, choices: SheetImportChoices) => { added: number; scope: SetScope }
  >({ writes: 'set' }),
  'characters:export': request<(scope: SetScope, options?: { filePath?: string }) => { file: string } | null>(),

  'characters:portraitMake': request<(portrait: PortraitRequest) => ShownPicture>({ needs: 'ai' }),
  'characters:portraitPick': request<() => ShownPicture | null>(),
  'characters:portraitSave': request<(scope: SetScope, id: string, options: { book: string; token: string }) => string>(
    { writes: 'set' },
  ),
  'characters:portraitRemove': request<(scope: SetScope, id: string, options?: { book?: string }) => unknown>({
    writes: 'set',
  }),
  /** Looks at the provider first, then asks itself whether AI is allowed. */
  'characters:imageModels': request<(provider: string) => AiResult<{ models: AiModel[]; defaultModel: string }>>(),

  'characters:prompts': request<(scope: SetScope) => { dir: string; root: string; rel: string }>(),
  'characters:openPrompts': request<(scope: SetScope) => unknown>(),
  'characters:aiChapters':
    request<(scope: SetScope, bookId: string) => { id: string; heading: string; words: number }[]>(),
  'characters:aiSaveUpload': request<(scope: SetScope, options: AiUploadRequest) => SavedUpload | null>(),
  'characters:aiImportPick': request<() => string | null>(),
  'characters:aiImportRead': request<(scope: SetScope, source: { file?: string; text?: string }) => AiImportPlan>(),
  'characters:aiImportCommit': request<(token: string, choices: AiImportChoices) => AiImportResult>({ writes: 'set' }),
  'characters:runEstimate': request<(scope: SetScope, options: { bookIds: string[] }) => RunEstimate>(),
  'characters:runStart': request<(scope: SetScope, options: RunRequest) => { started: true }>({ needs: 'ai' }),
  'characters:runStop': request<() => unknown>(),
  'characters:runDiscard': request<(scope: SetScope) => unknown>(),
  'characters:runPlan': request<(scope: SetScope) => AiImportPlan>(),
};

/** Series with their books, and what the books of a series share. */
export const seriesRequests = {
  'series:list': request<() => SeriesInfo[]>(),
  'series:suggested': request<() => SuggestedSeries[]>(),
  'series:create': request<(name: string, settings?: NewSeriesSettings) => SeriesManifest>({ series: 'result' }),
  'series:rename': request<(id: string, name: string) => { series: SeriesManifest; failed: string[] }>({
    series: 'first',
  }),
  'series:delete': request<(id: string) => unknown>({ untilDone: true }),
  'series:order': request<(id: string, bookIds: string[]) => SeriesManifest>({ series: 'first' }),
  'series:addBook': request<(bookId: string, id: string, place?: SeriesPlace) => SeriesManifest>({
    writes: 'book',
    series: 'second',
  }),
  /** Answers null for a book that the series does not list. */
  'series:removeBook': request<(bookId: string, id: string) => SeriesManifest | null>({
    writes: 'book',
    series: 'result',
  }),
  'series:setNumber': request<(bookId: string, number: string) => { number: string }>({ writes: 'book' }),
  'series:share': request<(id: string, parts: SharedParts) => { series: SeriesManifest; books: string[] }>({
    series: 'first',
    moreBooks: true,
  }),
  'series:numbering': request<(id: string, numbering: Partial<SeriesNumbering>) => SeriesManifest>({ series: 'first' }),
  'series:page': request<(id: string, page: SeriesPageChange) => SeriesManifest>({ series: 'first' }),
  'series:mergePreview': request<(bookId: string, id: string) => MergePreview>(),
  'series:merge': request<
    (
      bookId: string,
      id: string,
      options?: SeriesPlace & { decisions?: Record<string, MergeDecision> },
    ) => { added: number; merged: number }
  >({ writes: 'book', series: 'second' }),
};
