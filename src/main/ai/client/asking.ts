import type { Limits } from './limit.ts';

/** One question to a model. */
export interface Question extends Limits {
  apiKey: string;
  model: string;
  system: string;
  user: string;
  /** How long the reply can become. */
  maxTokens?: number;
  /** What is asked for, for the sentence that tells of a refusal: "rephrase this passage". */
  task?: string;
}

/** The same about a few pages of a PDF. */
export interface PdfQuestion extends Question {
  pdfBase64: string;
}

export interface Answer {
  /** Empty when the model had nothing to say. */
  text: string;
  /** The model ended it early, mostly at its length limit. */
  cut: boolean;
}

export interface PdfPartResult extends Answer {
  /** In tokens; 0 when the provider does not say. */
  usage: { input: number; output: number };
}

/** A question as a provider's module gets it: with a length, and perhaps with pages. */
export type Ask = Question & { maxTokens: number; pdfBase64?: string };
