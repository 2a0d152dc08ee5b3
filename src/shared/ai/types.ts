/** What the AI services and the AI-text detectors answer. */

export type ProviderId = 'anthropic' | 'openai' | 'google' | 'xai' | 'openrouter' | 'deepseek';
export type DetectorId = 'pangram' | 'originality' | 'gptzero' | 'copyleaks';
export type EditorCheckId =
  | 'general'
  | 'spelling'
  | 'punctuation'
  | 'grammar'
  | 'word_use'
  | 'not_x_but_y'
  | 'tricolon'
  | 'ai_modifiers'
  | 'stock_phrases'
  | 'hedging'
  | 'modifier_verbs'
  | 'stacked_metaphors'
  | 'characters';

export interface ProviderInfo {
  name: string;
  /** The model used when none is chosen. */
  fallbackModel: string;
  /** How the provider's keys begin, for the key field. */
  keyHint: string;
  /** The web page where keys are made. */
  console: string;
}

/** One provider as the tools offer it. */
export interface ProviderChoice {
  id: ProviderId;
  name: string;
  /** The writer has given a key. */
  ready: boolean;
  /** Empty for the provider's own choice. */
  model: string;
}

type DetectorField = 'apiKey' | 'model' | 'email' | 'sandbox';

export interface DetectorInfo {
  name: string;
  fields: DetectorField[];
  console: string;
}

export type AiErrorKind =
  | 'quota'
  | 'auth'
  | 'not_found'
  | 'rate_limit'
  | 'timeout'
  | 'overloaded'
  | 'bad_request'
  | 'network'
  | 'refusal'
  | 'empty'
  | 'cancelled'
  | 'unknown';

export interface AiFailure {
  ok: false;
  error: { kind: AiErrorKind; message: string; status?: number };
}

/** The answer of an AI operation, which never throws. */
export type AiResult<Answer> = ({ ok: true } & Answer) | AiFailure;

export interface AiModel {
  id: string;
  name: string;
  created?: number;
}

export interface ModelList {
  models: AiModel[];
  defaultModel: string;
  credit: { remaining: number | null; limit?: number | null; available?: boolean; currency?: string } | null;
  /** Empty for none. */
  warning: string;
}

export interface RephraseRequest {
  provider: string;
  text: string;
  /** The id of a tone. */
  tone: string;
  before: string;
  after: string;
}

export interface Rephrased {
  text: string;
  model: string;
}

export interface EditorRequest {
  provider: string;
  /** Empty for the provider's saved model. */
  model: string;
  text: string;
  checks: string[];
  bookId?: string;
}

export interface EditorIssue {
  id: string;
  category: string;
  quote: string;
  problem: string;
  /** The text to put in place of the quote; empty when the passage wants more than that. */
  suggestion: string;
  severity: 'low' | 'medium' | 'high';
  /** Consistency findings: the person whose entry the chapter contradicts, and that entry's new section. */
  character?: string;
  entrySection?: string;
  entryText?: string;
}

export interface EditorReview {
  /** Markdown; empty for none. */
  review: string;
  issues: EditorIssue[];
  model: string;
  truncated: boolean;
}

/** A finished review of a chapter, as `.ai-editor.json` keeps it. */
export interface EditorRun {
  status: 'done';
  providerName: string;
  provider: string;
  model: string;
  scope: 'chapter' | 'selection';
  checks: string[];
  /** The document position at which the reviewed text began, and where it ended if it was a selection. */
  from: number;
  to?: number;
  review: string;
  issues: (EditorIssue & {
    applied?: boolean;
    dismissed?: boolean;
    entryUpdated?: boolean;
    /** The words stood in more places than are meant: in which, only the writer knows. */
    ambiguous?: boolean;
    /** What stood beside the words when they were reviewed. It tells them from the same words elsewhere. */
    before?: string;
    after?: string;
  })[];
  truncated: boolean;
  date: string;
}

export interface DetectorSummary {
  aiPercent: number | null;
  assistedPercent: number | null;
  humanPercent: number | null;
  metric: 'probability' | 'share';
  headline: string;
}

/** A flagged passage by its offsets in the text that was sent. */
export interface DetectorWindow {
  start: number;
  end: number;
  label: string;
  score: number | null;
  confidence: string;
  humanized?: boolean;
}

export interface Detection {
  detector: string;
  summary: DetectorSummary;
  windows: DetectorWindow[];
}

export interface KeyTest {
  info?: string;
  warning?: string;
}

/** A report that the writer picked; the page reads the PDF itself, from an address that works once. */
export interface PickedReport {
  name: string;
  address: string;
}
