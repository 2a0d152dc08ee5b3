import { basename } from 'node:path';
import {
  type BookDetailsForm,
  type FlatDetails,
  mergeDetails,
  nestDetails,
  savedContributor,
  savedIsbn,
} from '../../../shared/book/bookDetails/index.ts';
import { normalizeCaptionStyle } from '../../../shared/book/captions.ts';
import { COPYRIGHT_HOLDERS } from '../../../shared/book/copyright.ts';
import { cleanPictureDescriptions, mergeEpubOptions } from '../../../shared/book/epubOptions.ts';
import { isBookLanguage } from '../../../shared/book/languages.ts';
import { isValidPcn, PCN_HISTORY, PCN_MODES, pcnAfterIssue } from '../../../shared/book/pcn.ts';
import { cleanReferences } from '../../../shared/book/references/index.ts';
import type { Manifest, PcnHistoryEntry, PcnIssue } from '../../../shared/book/types.ts';
import { clamp, isRecord, isSet, numberOr, recordOf, textOf, withLineFeeds } from '../../../shared/book/values.ts';
import { LibraryError } from '../../libraryError.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { _changeWithTitle } from '../lifecycle.ts';
import type { QueueToken } from '../queue.ts';
import { _changeBook } from './changeBook.ts';

/** Details to set: in the shape of the record, or by flat keys when it comes with what the writer started from. */
export type DetailsPatch = Record<string, unknown>;
export type DetailsBase = Partial<FlatDetails> | null;

/** Cleans a new value of a detail; `undefined` leaves the detail as it is. */
type Clean = (value: unknown, m: Manifest) => unknown;

const text: Clean = (value) => textOf(value).trim();
const oneOf =
  (choices: readonly string[]): Clean =>
  (value) =>
    choices.find((choice) => choice === value);
const record =
  (clean: (value: Record<string, unknown>, m: Manifest) => unknown): Clean =>
  (value, m) =>
    isRecord(value) ? clean(value, m) : undefined;
const rows =
  <Row>(clean: (row: Record<string, unknown>) => Row, isKept: (row: Row) => boolean): Clean =>
  (value) =>
    Array.isArray(value) ? value.filter(isRecord).map(clean).filter(isKept) : undefined;

/** What a save can change besides the title. A field of the dialog that is missing here does not compile. */
const DETAILS: Record<Exclude<keyof BookDetailsForm, 'title'> | 'epub' | 'pdf' | 'pictureDescriptions', Clean> = {
  subtitle: text,
  author: text,
  publisher: text,
  lccn: text,
  edition: text,
  copyrightYear: text,
  pcnLast: text,
  chapterNumberStyle: text,
  partNumberStyle: text,
  series: text,
  seriesNumber: text,
  copyrightMisc: (value) => withLineFeeds(textOf(value)).trim(),
  pcnEnabled: isSet,
  pcnReuse: isSet,
  copyrightShowTitle: isSet,
  copyrightShowSubtitle: isSet,
  copyrightShowEdition: isSet,
  copyrightShowLine: isSet,
  marrowleafStatement: isSet,
  pcnMode: oneOf(PCN_MODES),
  pcnPrefix: textOf,
  pcnPad: (value) => clamp(numberOr(value, 0), 0, 12),
  pcnNext: (value) => Math.max(0, Math.floor(numberOr(value, 0))),
  pcnFixed: text,
  copyrightHolderCustom: text,
  copyrightHolder: oneOf(COPYRIGHT_HOLDERS.map(({ id }) => id)),
  rightsStatement: record((value, m) => ({ enabled: value.enabled !== false, text: text(value.text, m) })),
  fictionStatement: record((value, m) => ({ enabled: isSet(value.enabled), text: text(value.text, m) })),
  contributors: rows(savedContributor, ({ name }) => name !== ''),
  isbns: rows(savedIsbn, ({ type, value }) => type !== '' || value !== ''),
  pdf: record((value) => value),
  captionStyle: record((value, m) => normalizeCaptionStyle({ ...recordOf(m.captionStyle), ...value })),
  language: (value) => (isBookLanguage(value) ? value : undefined),
  pictureDescriptions: record(cleanPictureDescriptions),
  epub: record(mergeEpubOptions),
  references: record((value, m) => cleanReferences({ ...recordOf(m.references), ...value })),
};

/** Each change names one picture: a text describes it, an empty one marks it as decorative, null takes the text away. */
const withDescriptions = (m: Manifest, changes: Record<string, unknown>): Record<string, string> =>
  cleanPictureDescriptions(
    Object.fromEntries(
      Object.entries({ ...recordOf(m.pictureDescriptions), ...changes }).filter(
        ([, description]) => description !== null,
      ),
    ),
  );

/**
 * The part of a patch that may be applied. With `base`, the details as the writer saw them, a patch holds flat keys, and
 * a detail that was changed outside meanwhile stays, unless the writer changed it too.
 */
function checkedPatch(m: Manifest, patch: DetailsPatch, base?: DetailsBase): DetailsPatch {
  if (!isRecord(base)) return patch;
  const { apply, conflicts, now } = mergeDetails(m, patch, base);
  if (!conflicts.length) return nestDetails(apply, now);
  throw new LibraryError(
    'DETAILS_CHANGED',
    'Some book details were changed outside Marrowleaf while you were editing them.',
    { details: { conflicts, manifest: m } },
  );
}

/**
 * Changes a record as a patch of details asks for it, or fails before anything is changed. Gives the new title, when the
 * patch holds one: a title brings a new folder name with it, so it is set with that.
 */
export function applyDetails(m: Manifest, flat: DetailsPatch, base?: DetailsBase): string | undefined {
  const patch = new Map(Object.entries(checkedPatch(m, flat, base)));
  const mode = PCN_MODES.find((known) => known === patch.get('pcnMode')) ?? m.pcnMode;
  const last = textOf(patch.get('pcnLast')).trim();
  if (last && mode === 'date' && !isValidPcn(last)) {
    throw new LibraryError(
      'BAD_PCN',
      'The Publisher Control Number must look like 26J06A (year, month letter A–L, day, serial letter).',
    );
  }
  for (const [key, clean] of Object.entries(DETAILS)) {
    const value = patch.has(key) ? clean(patch.get(key), m) : undefined;
    if (value !== undefined) Object.assign(m, { [key]: value });
  }
  const changes = patch.get('pictureDescriptionChanges');
  if (isRecord(changes)) m.pictureDescriptions = withDescriptions(m, changes);
  const title = textOf(patch.get('title')).trim();
  return title && title !== textOf(m.title) ? title : undefined;
}

/** Saves book details and settings. What changes nothing is not written. */
export const _updateMeta = (
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  patch: DetailsPatch,
  { base }: { base?: DetailsBase } = {},
): Promise<Manifest> => _changeWithTitle(shelf, token, id, (m) => applyDetails(m, patch, base));

/** Remembers the control number that an exported file carries. */
export const _recordPcn = (
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  issued: PcnIssue,
  format: string,
  file: string,
  hash: string,
): Promise<Manifest> => {
  const { pcn, reused } = issued;
  const entry: PcnHistoryEntry = { pcn, format, file: basename(file), date: new Date().toISOString(), reused };
  return _changeBook(
    shelf,
    token,
    id,
    (m) => ({
      ...m,
      ...pcnAfterIssue(m, issued, hash),
      pcnHistory: [...m.pcnHistory, entry].slice(-PCN_HISTORY),
    }),
    { touch: false },
  );
};
