import type { SeriesNumbering } from '../book/types.ts';

/** A header value: text, or a list such as `aliases`. */
export type HeaderValue = string | string[];

export interface EntrySection {
  heading: string;
  body: string;
}

/** One person's file as read: its header, what stands before the first heading, and its sections. */
export interface CharacterEntry {
  hasHeader: boolean;
  header: Map<string, HeaderValue>;
  /** One sentence for each header line that cannot be read. */
  problems: string[];
  preamble: string;
  sections: EntrySection[];
}

export type Importance = 'principal' | 'supporting' | 'minor';

/** What cast lists need of an entry. */
export interface CastSummary {
  id: string;
  name: string;
  aliases: string[];
  importance: Importance | '';
  group: string;
  unnamed: boolean;
}

export type ProfileId = 'mbti' | 'enneagram' | 'strengths';
export type Profiles = Record<ProfileId, boolean>;

export interface PortraitStyle {
  preset: string;
  /** The writer's own style words, kept whatever the preset. */
  custom: string;
}

/** Whose cast it is: one book's or a series'. */
export interface SetScope {
  kind: 'book' | 'series';
  id: string;
}

export interface SetSettings {
  profiles: Profiles;
  portraitStyle: PortraitStyle;
  /** Capitalized words that the writer said are not characters. */
  ignoredNames: string[];
}

/** A book of a series, with its title as last seen, so that a book that is away keeps its sections valid. */
export interface SeriesBook {
  id: string;
  title: string;
  [other: string]: unknown;
}

/** The content of `series.json` as every reader gets it; fields it does not know stay in their place. */
export interface SeriesManifest extends SetSettings {
  app: 'Marrowleaf';
  formatVersion: 1;
  id: string;
  name: string;
  books: SeriesBook[];
  formerTitles: string[];
  numbering: SeriesNumbering;
  /** Undecided while it is no boolean: the series then shares when it holds characters or notes. */
  sharedCharacters?: unknown;
  sharedDictionary: boolean;
  created: string;
  modified: string;
  [other: string]: unknown;
}
