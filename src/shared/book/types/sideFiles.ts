/** How a passage is found again in a chapter that has changed since. */
export interface TextAnchor {
  quote: string;
  /** Up to 40 characters on each side, runs of white space as one blank. */
  prefix: string;
  suffix: string;
}

export type CommentColor = 'yellow' | 'blue' | 'green' | 'pink';

/** A writer's comment on a passage (not a note for the reader). Times are ISO texts, empty when unknown. */
export interface StickyNote extends TextAnchor {
  id: string;
  text: string;
  color: CommentColor;
  created: string;
  updated: string;
  resolved: boolean;
  resolvedAt: string;
}

/** The content of `.notes.json`: a chapter's comments by its id. */
export type BookNotes = Record<string, StickyNote[]>;

/** One occurrence of a word that the writer chose to ignore, found again by the text around it. */
export interface IgnoredPlace {
  chapterId: string;
  word: string;
  /** Up to 24 characters right before and right after the word. */
  before: string;
  after: string;
}

/** The content of `.spelling.json`. */
export interface SpellingData {
  v: 1;
  /** The book's own words: correct, and offered as suggestions. */
  dictionary: string[];
  ignoredWords: string[];
  ignored: IgnoredPlace[];
  /** The series whose shared dictionary the book uses; added when the library answers, never stored. */
  shared?: { id: string; name: string };
}

/** A passage that a detector judged, as stored. */
export interface AiCheckPassage extends TextAnchor {
  label: string;
  score?: number;
  confidence?: string;
  humanized?: true;
  /** Only when it is not the detector of the whole check. */
  detector?: string;
}

/** A chapter's last result of AI detection. Percentages are none when the detector gave no figure. */
export interface AiCheck {
  detector: string;
  detectorName: string;
  source?: 'report';
  aiPercent: number | null;
  assistedPercent: number | null;
  humanPercent: number | null;
  metric: 'probability' | 'share';
  scope: 'selection' | 'chapter';
  words: number;
  highlighted: number;
  passages?: AiCheckPassage[];
  /** Of an imported report, when it gives them. */
  version?: string;
  reportDate?: string;
  reportId?: string;
  /** ISO time of storing; it names the check. */
  date: string;
}
