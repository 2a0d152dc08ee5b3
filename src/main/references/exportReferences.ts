import { bookLanguage } from '../../shared/book/languages.ts';
import { referencePlan } from '../../shared/book/references/index.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { type BookReferences, bookReferences } from '../../shared/references/bookReferences.ts';
import type { Library } from '../library/index.ts';
import { messageOf } from '../libraryError.ts';
import { cslFor } from './styles.ts';
import { prepareOnThread } from './thread.ts';

/**
 * The notes and citations of a book as every export prints them, or null when both are off. `manifest` and `texts`
 * (chapter id to Markdown) are what the export prints, read at the same time. When the citations cannot be formatted,
 * they print as written.
 */
export async function exportReferences(
  library: Library,
  id: string,
  manifest: Manifest,
  texts: Readonly<Record<string, string>>,
): Promise<BookReferences | null> {
  const { citations, notes, format } = referencePlan(manifest.references);
  if (!citations.on && !notes.on) return null;
  const warn = (reason: string) => console.warn('[citations] style', format.id, reason);
  const { sources } = citations.on ? await library.getSources(id) : { sources: [] };
  const style = citations.on
    ? await cslFor(format.id, bookLanguage(manifest)).catch((error) => {
        warn(messageOf(error));
        return null;
      })
    : null;
  const { refs, noEngine } = await prepareOnThread({ manifest, texts, sources, style });
  if (noEngine) warn(noEngine);
  return refs && bookReferences(refs);
}
