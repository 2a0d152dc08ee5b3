import { createHash } from 'node:crypto';
import { setImmediate } from 'node:timers/promises';
import { DEFAULT_LANGUAGE } from '../../shared/book/languages.ts';
import { cleanReferences, referencePlan } from '../../shared/book/references/index.ts';
import { allChapters, allParts } from '../../shared/book/structure/index.ts';
import type { Manifest, SourcesData } from '../../shared/book/types.ts';
import { isRecord, isSet, withLineFeeds } from '../../shared/book/values.ts';

/** What no page shows: records of printing, other formats' settings, and the program's own bookkeeping. */
const NOT_PRINTED = new Set([
  ...['front', 'body', 'back'],
  ...['seriesId', 'characterSet', 'pcnLast', 'pcnHistory', 'pcnHash', 'pcnNext', 'pdf', 'epub', 'modified', 'created'],
  ...['cover', 'app', 'formatVersion', 'pinned', 'datePrompt'],
]);

/**
 * The fingerprint of what a book prints: SHA-256 in hexadecimal. While it stays the same, so can the book's control
 * number. A long book takes a moment, so others get their turn after each chapter.
 */
export async function contentHash(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  sources?: SourcesData | null,
): Promise<string> {
  const parts = allParts(m).map(({ title, numbering }) => [title, numbering]);
  // Numbers given out earlier go by the hash of one JSON text with all of it.
  const hash = createHash('sha256').update(`{"meta":${JSON.stringify(printedDetails(m, sources))},"order":[`);
  for (const [at, { chapter, section, part }] of allChapters(m).entries()) {
    const printed = [section, part?.title ?? '', chapter.title, storedLines(texts[chapter.id])];
    hash.update((at ? ',' : '') + JSON.stringify(printed));
    await setImmediate();
  }
  return hash.update(`],"parts":${JSON.stringify(parts)}}`).digest('hex');
}

const storedLines = (text = '') => withLineFeeds(text.replace(/^\uFEFF/, ''));

function printedDetails(m: Manifest, sources?: SourcesData | null): Record<string, unknown> {
  const keys = Object.keys(m).filter((key) => !NOT_PRINTED.has(key));
  const meta: Record<string, unknown> = Object.fromEntries(keys.sort().map((key) => [key, m[key as keyof Manifest]]));
  // Details that are stored as empty say no more than missing ones.
  if (!isSet(meta.series)) delete meta.series;
  if (!isSet(meta.series) || !isSet(meta.seriesNumber)) delete meta.seriesNumber;
  if (!isSet(meta.language) || meta.language === DEFAULT_LANGUAGE) delete meta.language;
  const descriptions = meta.pictureDescriptions;
  if (!isRecord(descriptions) || !Object.keys(descriptions).length) delete meta.pictureDescriptions;

  const { citations, notes } = referencePlan(m.references);
  if (citations.on || notes.on) meta.references = cleanReferences(m.references);
  else delete meta.references;
  if (citations.on && sources?.sources.length) {
    meta.sources = sources.sources.map(({ modified, used, ...source }) => source);
  }
  return meta;
}
