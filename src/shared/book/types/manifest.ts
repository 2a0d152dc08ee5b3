import type { StoredText, Structure } from './tree.ts';

/** Marks a record in which an id was made up on reading, so that it is written back soon. */
export const IDS_MADE_UP: unique symbol = Symbol('ids made up');
/** Marks a record whose file was stored in another text format than UTF-8. */
export const OTHER_FORMAT: unique symbol = Symbol('other text format');

export interface IsbnEntry {
  /** An id of `ISBN_TYPES`, empty for none. */
  type: string;
  /** The type's name when `type` is "custom". */
  custom: string;
  value: string;
}

export interface ContributorEntry {
  /** An id of `CONTRIBUTOR_ROLES`. */
  role: string;
  /** The role's name when `role` is "custom". */
  custom: string;
  name: string;
}

/** A standard sentence of the copyright page. An empty text stands for the standard wording. */
export interface Statement {
  enabled: boolean;
  text: string;
}

export type PcnMode = 'date' | 'increment' | 'fixed';

/** The control number that an export would get. */
export interface PcnIssue {
  /** Empty for a fixed number without a text. */
  pcn: string;
  /** The number is no new one: it is fixed, or the book's printed content has not changed since its last export. */
  reused: boolean;
  mode: PcnMode;
}

/** A control number that was printed. */
export interface PcnHistoryEntry {
  pcn: string;
  /** pdf, epub, docx, odt, md or txt. */
  format: string;
  /** The exported file's name without its folder. */
  file: string;
  /** ISO time. */
  date: string;
  reused: boolean;
}

/** The book's one style of picture captions. */
export interface CaptionStyle {
  /** "body", "display" (the font of titles) or the id of a PDF font. */
  font: string;
  /** Points, 6 to 24. */
  size: number;
  style: 'italic' | 'regular' | 'bold' | 'boldItalic' | 'smallcaps';
  align: 'center' | 'left' | 'right';
}

/**
 * A book's record, `book.json`, as `normalizeManifest` gives it. Keys that the program does not know stay in the
 * record and in the file, whoever added them. Absent optional keys have not been set yet.
 */
export interface Manifest extends Structure {
  app: 'Marrowleaf';
  formatVersion: 1;
  id: string;
  title: StoredText;
  subtitle: StoredText;
  author: StoredText;
  publisher: StoredText;
  isbns: IsbnEntry[];
  /** Library of Congress Control Number. */
  lccn: StoredText;
  edition: StoredText;
  /** Blank for the current year. */
  copyrightYear: StoredText;
  fictionStatement: Statement;
  copyrightMisc: StoredText;
  /** The cover picture's path inside the book's folder; empty for none. */
  cover: StoredText;
  /** "digits" or "words", as for parts; anything else counts as "digits". */
  chapterNumberStyle: StoredText;
  partNumberStyle: StoredText;
  series?: StoredText | null;
  seriesNumber?: StoredText | null;
  seriesId?: StoredText | null;
  /** The book's own settings for its cast, kept by the character database. */
  characterSet?: unknown;
  /** Read with `bookLanguage`. */
  language?: StoredText | null;
  contributors: ContributorEntry[];
  copyrightShowTitle: boolean;
  copyrightShowSubtitle: boolean;
  copyrightShowEdition: boolean;
  copyrightShowLine: boolean;
  copyrightHolder: 'author' | 'authorOnly' | 'publisher' | 'custom';
  copyrightHolderCustom: string;
  rightsStatement: Statement;
  marrowleafStatement: boolean;
  /** Read with `cleanReferences` or `referencePlan`. */
  references?: unknown;
  pcnEnabled: boolean;
  pcnMode: PcnMode;
  /** An export of an unchanged book keeps the last control number. */
  pcnReuse: boolean;
  pcnPrefix: string;
  pcnPad: number;
  pcnNext: number;
  pcnFixed: string;
  pcnLast: StoredText;
  /** Fingerprint of the content that `pcnLast` was issued for. */
  pcnHash: string;
  pcnHistory: PcnHistoryEntry[];
  captionStyle: CaptionStyle;
  /** As last saved; read with `mergePdfOptions`. */
  pdf: object;
  /** As last saved; read with `mergeEpubOptions`. */
  epub?: unknown;
  /** Picture path to the text that e-readers speak; the empty text marks a picture as decorative. */
  pictureDescriptions?: unknown;
  /** The time at which the book was pinned. */
  pinned?: StoredText | null;
  /** "off" once the writer wants no more suggestions for diary dates. */
  datePrompt?: StoredText | null;
  created: StoredText;
  modified: StoredText;
  [IDS_MADE_UP]?: true;
  [OTHER_FORMAT]?: true;
}
