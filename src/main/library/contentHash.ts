import { createHash } from 'node:crypto';
import { DEFAULT_LANGUAGE } from '../../shared/book/languages.ts';
import { cleanReferences, referencePlan } from '../../shared/book/references/index.ts';
import { allChapters, allParts } from '../../shared/book/structure/index.ts';
import type { Manifest, SourcesData } from '../../shared/book/types.ts';
import { isRecord, isSet } from '../../shared/book/values.ts';

/** What no page shows: records of printing, other formats' settings, and the program's own bookkeeping. */
const NOT_PRINTED = new Set([
  ...['front', 'body', 'back'],
  ...['seriesId', 'characterSet', 'pcnLast', 'pcnHistory', 'pcnHash', 'pcnNext', 'pdf', 'epub', 'modified', 'created'],
  ...['cover', 'app', 'formatVersion', 'pinned', 'datePrompt'],
]);

/**
 * The fingerprint of what a book prints: SHA-256 in hexadecimal. While it stays the same, so can the book's control
 * number.
 */
export function contentHash(m: Manifest, texts: Record<string, string>, sources?: SourcesData | null): string {
  const order = allChapters(m).map(({ chapter, section, part }) => [
    section,
    part?.title ?? '',
    chapter.title,
    storedLines(texts[chapter.id]),
  ]);
  const parts = allParts(m).map(({ title, numbering }) => [title, numbering]);
  const printed = JSON.stringify({ meta: printedDetails(m, sources), order, parts });
  return createHash('sha256').update(printed).digest('hex');
}

const storedLines = (text = '') => text.replace(/^\uFEFF/, '').replaceAll(/\r\n?/g, '\n');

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
