import { isTextFile } from '../book/agentFiles.ts';
import { cleanNumbering } from '../book/series.ts';
import { copyRecord, listOf, recordOf, textOf } from '../book/values.ts';
import { PORTRAIT_STYLES, PROFILES, parseEntry } from './entry.ts';
import type { Profiles, SeriesBook, SeriesManifest, SetScope, SetSettings } from './types.ts';

export type { SeriesManifest, SetScope, SetSettings } from './types.ts';

/** The bookshelf folder that holds one folder for each series. */
export const SERIES_ROOT = '_Series';
export const SERIES_FILE = 'series.json';
export const SERIES_SPELLING = '.spelling.json';
export const CHARACTERS_DIR = 'characters';
export const NOTES_DIR = 'notes';
const SERIES_FORMAT_VERSION = 1;

export const NOTES_PAGES = [
  { id: 'rulings', file: 'rulings.md', label: 'Rulings' },
  { id: 'open-questions', file: 'open-questions.md', label: 'Open questions' },
  { id: 'pov', file: 'pov.md', label: 'POV' },
] as const;

export const isSameSet = (a: SetScope, b: SetScope): boolean => a.kind === b.kind && a.id === b.id;

const MAX_IGNORED = 2000;
const MAX_IGNORED_LENGTH = 80;

/** A set's settings, from whatever was stored. */
export function cleanSettings(raw: unknown): SetSettings {
  const { profiles, portraitStyle, ignoredNames } = recordOf(raw);
  const switches = recordOf(profiles);
  const style = recordOf(portraitStyle);
  const names = listOf(ignoredNames)
    .filter((name) => typeof name === 'string')
    .map((name) => name.trim())
    .filter((name) => name && name.length <= MAX_IGNORED_LENGTH);
  return {
    profiles: Object.fromEntries(PROFILES.map(({ id }) => [id, Boolean(switches[id])])) as Profiles,
    portraitStyle: {
      preset: PORTRAIT_STYLES.find(({ id }) => id === style.preset)?.id ?? 'painting',
      custom: textOf(style.custom),
    },
    ignoredNames: [...new Set(names)].slice(0, MAX_IGNORED),
  };
}

function cleanBooks(raw: unknown): SeriesBook[] {
  const books = new Map<string, SeriesBook>();
  for (const item of listOf(raw).map(recordOf)) {
    const { id, title } = item;
    if (typeof id === 'string' && id && !books.has(id)) books.set(id, { ...item, id, title: textOf(title) });
  }
  return [...books.values()];
}

/** The manifest of a series from the JSON value in its file; `fallback` serves when the file lacks id or name. */
export function normalizeSeries(raw: unknown, fallback: { id?: string; name?: string } = {}): SeriesManifest {
  const stored = copyRecord(recordOf(raw));
  const now = new Date().toISOString();
  const created = textOf(stored.created) || now;
  const { profiles, portraitStyle, ignoredNames } = cleanSettings(stored);
  return {
    ...stored,
    app: 'Marrowleaf',
    formatVersion: SERIES_FORMAT_VERSION,
    id: typeof stored.id === 'string' && stored.id ? stored.id : (fallback.id ?? ''),
    name: textOf(stored.name).trim() || (fallback.name ?? ''),
    books: cleanBooks(stored.books),
    formerTitles: listOf(stored.formerTitles).map(textOf),
    profiles,
    portraitStyle,
    ignoredNames,
    numbering: cleanNumbering(stored.numbering),
    ...(typeof stored.sharedCharacters === 'boolean' && { sharedCharacters: stored.sharedCharacters }),
    sharedDictionary: stored.sharedDictionary === true,
    created,
    modified: textOf(stored.modified) || created,
  };
}

/** Whether a path inside a set's folder is one of the set's files. */
export function isSetFile(rel: string): boolean {
  const [, folder, name] = /^(characters|notes)\/([^/]+)$/i.exec(rel) ?? [];
  if (!folder || !name) return false;
  if (folder.toLowerCase() === CHARACTERS_DIR && /\.(png|jpe?g|webp)$/i.test(name)) return true;
  return isTextFile(name);
}

/** Whether a path inside a series' folder is one of the series' files. */
export const isSeriesPath = (rel: string): boolean => rel === SERIES_FILE || rel === SERIES_SPELLING || isSetFile(rel);

/** How a set's file is named in messages. */
export function setFileTitle(rel: string, text: string): { kind: 'character' | 'notes'; title: string } {
  const file = rel.slice(rel.indexOf('/') + 1);
  if (rel.startsWith(`${NOTES_DIR}/`)) {
    const page = NOTES_PAGES.find((candidate) => candidate.file === file.toLowerCase());
    return { kind: 'notes', title: page?.label ?? file };
  }
  const name = parseEntry(text).header.get('name');
  return { kind: 'character', title: typeof name === 'string' && name ? name : file.replace(/\.md$/i, '') };
}
