import type { Choice, Manifest } from './types.ts';

export const DEFAULT_LANGUAGE = 'en-US';

/**
 * The languages a book may be written in, by BCP 47 tag and in the order offered. All run left to right, as the editor
 * lays out text.
 */
export const BOOK_LANGUAGES: readonly Choice[] = [
  { id: 'en-US', label: 'English (United States)' },
  { id: 'en-GB', label: 'English (United Kingdom)' },
  { id: 'en-CA', label: 'English (Canada)' },
  { id: 'en-AU', label: 'English (Australia)' },
  { id: 'en-NZ', label: 'English (New Zealand)' },
  { id: 'en-IE', label: 'English (Ireland)' },
  { id: 'en-IN', label: 'English (India)' },
  { id: 'en-ZA', label: 'English (South Africa)' },
  { id: 'af', label: 'Afrikaans' },
  { id: 'eu', label: 'Basque' },
  { id: 'ca', label: 'Catalan' },
  { id: 'zh-Hans', label: 'Chinese (Simplified)' },
  { id: 'zh-Hant', label: 'Chinese (Traditional)' },
  { id: 'hr', label: 'Croatian' },
  { id: 'cs', label: 'Czech' },
  { id: 'da', label: 'Danish' },
  { id: 'nl', label: 'Dutch' },
  { id: 'fil', label: 'Filipino' },
  { id: 'fi', label: 'Finnish' },
  { id: 'fr', label: 'French' },
  { id: 'fr-CA', label: 'French (Canada)' },
  { id: 'gl', label: 'Galician' },
  { id: 'de', label: 'German' },
  { id: 'el', label: 'Greek' },
  { id: 'hi', label: 'Hindi' },
  { id: 'hu', label: 'Hungarian' },
  { id: 'is', label: 'Icelandic' },
  { id: 'id', label: 'Indonesian' },
  { id: 'ga', label: 'Irish' },
  { id: 'it', label: 'Italian' },
  { id: 'ja', label: 'Japanese' },
  { id: 'ko', label: 'Korean' },
  { id: 'la', label: 'Latin' },
  { id: 'ms', label: 'Malay' },
  { id: 'nb', label: 'Norwegian (Bokmål)' },
  { id: 'nn', label: 'Norwegian (Nynorsk)' },
  { id: 'pl', label: 'Polish' },
  { id: 'pt-BR', label: 'Portuguese (Brazil)' },
  { id: 'pt-PT', label: 'Portuguese (Portugal)' },
  { id: 'ro', label: 'Romanian' },
  { id: 'ru', label: 'Russian' },
  { id: 'sr-Latn', label: 'Serbian (Latin)' },
  { id: 'sk', label: 'Slovak' },
  { id: 'sl', label: 'Slovenian' },
  { id: 'es', label: 'Spanish' },
  { id: 'es-MX', label: 'Spanish (Mexico)' },
  { id: 'sv', label: 'Swedish' },
  { id: 'tr', label: 'Turkish' },
  { id: 'uk', label: 'Ukrainian' },
  { id: 'vi', label: 'Vietnamese' },
  { id: 'cy', label: 'Welsh' },
];

const LABELS: ReadonlyMap<unknown, string> = new Map(BOOK_LANGUAGES.map(({ id, label }) => [id, label]));

export const isBookLanguage = (id: unknown): id is string => LABELS.has(id);

/** The language a book is written in; American English when its record names none or an unknown one. */
export const bookLanguage = (m?: Pick<Manifest, 'language'> | null): string =>
  isBookLanguage(m?.language) ? m.language : DEFAULT_LANGUAGE;

/** Those whose novels begin what somebody says with a dash, all or many of them. */
const WITH_SPEECH_DASHES = /^(?:ca|cs|da|el|es|eu|fi|fr|gl|hr|hu|it|nb|nn|pl|pt|ro|ru|sk|sl|sr|sv|tr|uk|vi)\b/;

export const hasSpeechDashes = (language: string): boolean => WITH_SPEECH_DASHES.test(language);

export const languageLabel = (id: unknown): string => LABELS.get(id) ?? languageLabel(DEFAULT_LANGUAGE);
