import type { SpellVariant } from '../shared/book/spelling/index.ts';
import { LibraryError } from './libraryError.ts';

const PACKAGES = {
  'en-US': () => import('dictionary-en'),
  'en-GB': () => import('dictionary-en-gb'),
  'en-AU': () => import('dictionary-en-au'),
  'en-CA': () => import('dictionary-en-ca'),
} as const satisfies Record<SpellVariant, unknown>;

/** The rules and the words of a variant's Hunspell dictionary. */
export async function spellDictionary(variant: string): Promise<{ variant: string; aff: string; dic: string }> {
  if (!Object.hasOwn(PACKAGES, variant))
    throw new LibraryError('NO_DICTIONARY', 'Spell check is available for English books.');
  const { aff, dic } = (await PACKAGES[variant as SpellVariant]()).default;
  return { variant, aff: Buffer.from(aff).toString(), dic: Buffer.from(dic).toString() };
}
