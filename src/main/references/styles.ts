import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { cslLocale, formatOf } from '../../shared/book/references/index.ts';
import type { CslStyle } from '../../shared/references/types.ts';

/** The citation styles and locales, as the build writes them. */
const CSL_DIR = join(import.meta.dirname, '../../../build/csl');

const read = new Map<string, CslStyle>();

/** The texts of a reference format for a book's language. */
export async function cslFor(format: string, language: string): Promise<CslStyle> {
  const { id, style } = formatOf(format);
  const lang = cslLocale(language);
  const key = `${style}|${lang}`;
  const known = read.get(key);
  if (known) return known;
  const files = [`styles/${style}.csl`, `locales/locales-${lang}.xml`];
  const [styleText, locale] = await Promise.all(files.map((file) => readFile(join(CSL_DIR, file), 'utf8')));
  const found: CslStyle = { style: styleText!, locale: locale!, lang, format: id };
  read.set(key, found);
  return found;
}
