import type { SeriesNumbering } from '../book/types.ts';
import type { SeriesPageSettings } from '../export/types.ts';
import type {
  CastSummary,
  CharacterEntry,
  EntrySection,
  Importance,
  Profiles,
  SeriesManifest,
  SetScope,
  SetSettings,
} from './types.ts';

/** What the character database answers the window with, and takes from it. */

/** A fault of an entry file, in words for the writer. */
export interface EntryFault {
  code: string;
  message: string;
  section?: string;
}

export interface SetWarning {
  code: 'DUPLICATE_NAME' | 'ALIAS_CLASH';
  ids: [string, string];
  message: string;
}

/** One book of a set, in reading order. */
export interface SetBook {
  id: string;
  title: string;
  /** Whether the book is on this bookshelf. */
  present: boolean;
  location?: 'active' | 'archive';
  /** Empty for an unnumbered book. */
  number: string;
  /** The book still has characters or notes of its own, while its series shares them. */
  pendingMerge?: boolean;
}

export interface PortraitInfo {
  file: string;
  /** The book's part of the file name; none for the main portrait. */
  book: string | null;
  /** The file's time in milliseconds. */
  at: number;
}

export interface CastMember extends CastSummary {
  errors: EntryFault[];
  warnings: EntryFault[];
  portraits: PortraitInfo[];
  unreadable?: true;
}

export interface CastList {
  scope: SetScope;
  name: string;
  books: SetBook[];
  settings: SetSettings;
  characters: CastMember[];
  warnings: SetWarning[];
  /** The paths of what sync services made of notes pages that two computers had changed. */
  noteCopies: string[];
}

export interface ReadEntry {
  id: string;
  /** The text on disk, against which the next save is checked. */
  text: string;
  entry: CharacterEntry;
  errors: EntryFault[];
  warnings: EntryFault[];
}

export interface WrittenEntry {
  id: string;
  text: string;
  errors: EntryFault[];
  warnings: EntryFault[];
}

export interface GuardedSave {
  base?: string;
  overwrite?: boolean;
}

export interface NewCharacter {
  name: string;
  aliases?: string[];
  importance?: Importance;
  group?: string;
  unnamed?: boolean;
}

export interface WritingCast {
  scope: SetScope;
  name: string;
  /** The title that sections are read up to. */
  book: string;
  books: string[];
  ignored: string[];
  characters: (CastSummary & {
    nomatch: string[];
    facts: EntrySection[];
    portrait: string | null;
    portraitAt: number;
  })[];
}

export type SettingsPatch = Partial<{
  profiles: Partial<Profiles>;
  portraitStyle: Partial<SetSettings['portraitStyle']>;
  ignoredNames: string[];
}>;

export interface SheetImportPlan {
  token: string;
  name: string;
  stubs: string[];
  profiles: Profiles;
  people: (CastSummary & { words: number; errors: EntryFault[]; exists: boolean })[];
  /** `exists` marks a page that says all of this already. */
  notes: { id: string; label: string; words: number; exists: boolean }[];
}

export interface SheetImportChoices {
  skip?: string[];
  importance?: Record<string, Importance>;
  notes?: string[];
}

/** One thing that an AI's entry has for the writer's. */
export interface EntryChange {
  /** "extended" adds words behind the writer's; "differs" waits for the writer's choice; "unknown" is of no book here. */
  kind: 'aliases' | 'profile' | 'unknown' | 'added' | 'filled' | 'extended' | 'differs';
  heading: string;
  /** Whether the joined text has it. */
  applied: boolean;
  text: string;
  /** What the writer's section says, where the two differ. */
  mine?: string;
}

export interface AiImportPerson {
  key: string;
  kind: 'new' | 'update' | 'same' | 'failed';
  name: string;
  group: string;
  errors?: Pick<EntryFault, 'message'>[];
  warnings?: EntryFault[];
  id?: string;
  importance?: string;
  words?: number;
  maybe?: { targetId: string; targetName: string; reason: 'alias' | 'id' };
  targetId?: string;
  targetName?: string;
  changes?: EntryChange[];
}

export interface AiImportPlan {
  token: string;
  from: string;
  /** The AI had more to say: the last entry may be cut short. */
  isUnfinished?: boolean;
  ignored: string[];
  people: AiImportPerson[];
  notes: { id: string; label: string; words: number }[];
}

export interface AiImportChoices {
  skip?: string[];
  same?: string[];
  addBelow?: Record<string, string[]>;
  importance?: Record<string, Importance>;
  notes?: string[];
}

export interface AiImportResult {
  added: number;
  updated: number;
  skipped: string[];
  failed: string[];
  scope: SetScope;
}

export interface AiUploadRequest {
  job?: 'generate' | 'update';
  bookId: string;
  from?: string;
  to?: string;
  filePath?: string;
}

export interface SavedUpload {
  file: string;
  upload: string;
  words: number;
  entries: number;
  prompt: string;
}

/** A picture that is shown and not kept yet. */
export interface ShownPicture {
  token: string;
  url: string;
  width: number;
  height: number;
}

export interface PortraitRequest {
  scope: SetScope;
  id: string;
  /** A book's title, or empty for the main portrait. */
  book: string;
  provider: string;
  model: string;
  prompt: string;
  reference: boolean;
}

export interface RunRequest {
  provider: string;
  model: string;
  bookIds: string[];
}

export interface RunProgress {
  scope: SetScope;
  phase: 'read' | 'write' | 'done' | 'stopped' | 'error';
  done: number;
  total: number;
  label: string;
  /** The writer has ended the run; what it has asked for is still waited for. */
  isStopping?: boolean;
  message?: string;
  written?: number;
  failed?: number;
  /** Chapters that were not read, and behind them people whose entries were refused. */
  skipped?: { label: string; reason: string }[];
  /** How many of these are people. */
  refused?: number;
}

export interface RunEstimate {
  chapters: number;
  left: number;
  words: number;
  tokens: number;
  people: number;
  written: number;
  failed: number;
  provider: string;
  model: string;
  running: Omit<RunProgress, 'scope'> | null;
  busy: boolean;
}

export interface CharactersChange {
  scope: SetScope;
  /** Relative to the set's folder. */
  files: string[];
  disk?: boolean;
}

/** Without the fields that only other versions know. */
type KnownFields = {
  [Field in keyof SeriesManifest as string extends Field ? never : Field]: SeriesManifest[Field];
};

export type SeriesInfo =
  | (Omit<KnownFields, 'books' | 'sharedCharacters'> & {
      folder: string;
      books: SetBook[];
      sharedCharacters: boolean;
      /** What deleting the series would delete. */
      shared: { characters: number; notes: boolean; words: number };
      broken?: undefined;
    })
  | { folder: string; broken: string };

export interface SuggestedSeries {
  name: string;
  books: { id: string; title: string; number: string }[];
}

export type NewSeriesSettings = Partial<SetSettings> & {
  sharedCharacters?: boolean;
  sharedDictionary?: boolean;
  numbering?: Partial<SeriesNumbering>;
};

export interface SharedParts {
  characters?: boolean;
  dictionary?: boolean;
}

export interface SeriesPlace {
  number?: string;
  position?: number;
}

/** Somebody of the series who may be a book's person; nobody without an id. */
export interface MergeCandidate {
  matchId: string | null;
  matchName: string;
  /** What tells them from others of the name: how their background begins, and the group. */
  matchAbout: string;
  differences: { heading: string; series: string; book: string }[];
}

export interface MergePreview {
  book: string;
  series: string;
  items: (MergeCandidate & {
    id: string;
    name: string;
    about: string;
    importance: Importance | '';
    reason: 'name' | 'alias' | '';
    /** Whom else of the series they may be. */
    others: MergeCandidate[];
    /** The review opens with them as different people. */
    isSeparate: boolean;
  })[];
  notes: { id: string; label: string }[];
}

export interface MergeDecision {
  action?: 'merge' | 'separate';
  picks?: Record<string, 'series' | 'book' | 'both'>;
  /** With whom of the series they are merged, or from whom they were told apart; null when nobody there was like them. */
  target?: string | null;
}

export type SeriesPageChange = Partial<SeriesPageSettings>;
