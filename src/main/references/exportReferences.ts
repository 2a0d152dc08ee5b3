import type { Manifest } from '../../shared/book/types.ts';
import type { BookReferences } from '../../shared/references/bookReferences.ts';
import { prepareReferences } from '../../shared/references/prepare.ts';
import type { Library } from '../library/index.ts';

/**
 * The notes and citations of a book as every export prints them, or null when both are off. `manifest` and `texts`
 * (chapter id to Markdown) are what the export prints, read at the same time.
 */
export async function exportReferences(
  _library: Library,
  _id: string,
  manifest: Manifest,
  texts: Readonly<Record<string, string>>,
): Promise<BookReferences | null> {
  return prepareReferences(manifest, texts);
}
