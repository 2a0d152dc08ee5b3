import { detailNames, detailsFromForm, formFromManifest } from '../../../shared/book/bookDetails/index.ts';
import { readJson, same } from '../../../shared/book/json.ts';
import { MANIFEST } from '../../../shared/book/record.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { isRecord } from '../../../shared/book/values.ts';
import { SIDE_FILES } from '../paths.ts';
import { contains } from '../record/contains.ts';
import { normalizeManifest } from '../record/normalizeManifest.ts';

type Data = Record<string, unknown>;

/** The record in the text of a data file; undefined when there is none, as while it is being written. */
export function recordIn(text: string): Data | undefined {
  try {
    const value = readJson(text);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Names what the text of a data file no longer says of what it said before; empty when it says all of it. One that is
 * missing, damaged or half written says nothing.
 */
export function lossIn(dir: string, file: string, textBefore: string, textNow: string): string {
  if (textNow === textBefore) return '';
  const [before, now = {}] = [recordIn(textBefore), recordIn(textNow)];
  if (!before) return '';
  if (file === MANIFEST) return lostDetails(normalizeManifest(before, dir), normalizeManifest(now, dir));
  const [there, [one, many]] = [entriesOf(now), NAMES[file] ?? ['detail', 'details']];
  const lost = entriesOf(before).filter((entry) => !there.some((other) => contains(other, entry))).length;
  return lost ? `${lost} ${lost === 1 ? one : many}` : '';
}

const NAMES: Record<string, [one: string, many: string]> = {
  [SIDE_FILES.notes]: ['comment', 'comments'],
  [SIDE_FILES.sources]: ['source', 'sources'],
  [SIDE_FILES.spelling]: ['spelling choice', 'spelling choices'],
  [SIDE_FILES.aiChecks]: ['result of the AI check', 'results of the AI check'],
  [SIDE_FILES.aiEditor]: ['review by the AI Editor', 'reviews by the AI Editor'],
  [SIDE_FILES.index]: ['entry of the index', 'entries of the index'],
};

/** Each file is a record of lists, or of single entries; a number is its version. When an entry was changed says nothing. */
const entriesOf = ({ modified, ...data }: Data): unknown[] =>
  Object.values(data)
    .flat()
    .filter((entry) => typeof entry !== 'number')
    .map((entry) => {
      if (!isRecord(entry)) return entry;
      const { modified, updated, used, ...said } = entry;
      return said;
    });

/** Fields of the record that are in no dialog for its details. */
const OTHER_FIELDS: readonly [key: keyof Manifest, name: string][] = [
  ['pictureDescriptions', 'Picture descriptions'],
  ['cover', 'Cover'],
  ['pdf', 'Settings of the print PDF'],
  ['epub', 'Settings of the e-book'],
  ['characterSet', 'Settings of the characters'],
];

function lostDetails(before: Manifest, now: Manifest): string {
  const detailsOf = (m: Manifest) => new Map<string, unknown>(Object.entries(detailsFromForm(formFromManifest(m))));
  const there = detailsOf(now);
  const details = [...detailsOf(before)].filter(([key, value]) => !contains(there.get(key), value)).map(([key]) => key);
  const others = OTHER_FIELDS.filter(([key]) => !contains(now[key], before[key])).map(([, name]) => name);
  return detailNames([...details, ...(isTreeKept(before, now) ? [] : ['Chapters and parts']), ...others]);
}

/** Whether the chapters of a record have their titles, parts and order in another one. There may be more of them. */
function isTreeKept(before: Manifest, now: Manifest): boolean {
  const known = new Set(allChapters(before).map(({ chapter }) => chapter.id));
  const placesIn = (m: Manifest) =>
    allChapters(m)
      .filter(({ chapter }) => known.has(chapter.id))
      .map(({ chapter: { file, ...entry }, section, part }) => [entry, section, part?.title, part?.numbering]);
  return same(placesIn(before), placesIn(now));
}
