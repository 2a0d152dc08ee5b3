export type SpellVariant = 'en-US' | 'en-GB' | 'en-AU' | 'en-CA';

/** The dictionaries by variant of English. */
export const SPELL_VARIANTS: Readonly<Record<SpellVariant, string>> = {
  'en-US': 'US English',
  'en-GB': 'British English',
  'en-AU': 'Australian English',
  'en-CA': 'Canadian English',
};

const VARIANT_OF: ReadonlyMap<string, SpellVariant> = new Map([
  ['', 'en-US'],
  ['en-US', 'en-US'],
  ['en-AU', 'en-AU'],
  ['en-CA', 'en-CA'],
  ...['en-GB', 'en-NZ', 'en-IE', 'en-IN', 'en-ZA'].map((language) => [language, 'en-GB'] as const),
]);

/** The dictionary that fits a book's language; null for a book that is not checked. */
export const spellVariant = (language?: string | null): SpellVariant | null => VARIANT_OF.get(language ?? '') ?? null;
