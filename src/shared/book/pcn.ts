import type { Manifest, PcnIssue, PcnMode } from './types.ts';
import { clamp, isSet, numberOr, textOf } from './values.ts';

/** Publisher control numbers: the number that marks each export of a book. Dates are those of the local clock. */

export const PCN_MODES: readonly PcnMode[] = ['date', 'increment', 'fixed'];
/** Issued control numbers that a book's record remembers. */
export const PCN_HISTORY = 200;
const MONTH_LETTERS = 'ABCDEFGHIJKL';
export const PCN_FORMAT_MESSAGE = 'The Publisher Control Number must look like 26J06A.';

const LAST_LETTER = 25;

const twoDigits = (n: number): string => String(n).padStart(2, '0');

/** The date part of a number: "26J06" for 6 October 2026. */
const pcnDatePrefix = (date = new Date()): string =>
  twoDigits(date.getFullYear() % 100) + MONTH_LETTERS.charAt(date.getMonth()) + twoDigits(date.getDate());

/** How many exports that day came before: A to Z, then Z.1, Z.2 and so on. */
const serialSuffix = (serial: number): string =>
  serial <= LAST_LETTER ? String.fromCharCode(65 + serial) : `Z.${serial - LAST_LETTER}`;

const DATE_FORM = /^(\d\d[A-L](?:0[1-9]|[12]\d|3[01]))([A-Z])(?:\.(\d+))?$/;

/** Reads a number of the date form, in either case and with blanks around it; null for anything else. */
export function parsePcn(text: unknown): { prefix: string; serial: number } | null {
  const [, prefix, letter, decimal] = DATE_FORM.exec(textOf(text).trim().toUpperCase()) ?? [];
  if (!prefix || !letter || (decimal !== undefined && letter !== 'Z')) return null;
  return { prefix, serial: letter.charCodeAt(0) - 65 + Number(decimal ?? 0) };
}

export const isValidPcn = (text: unknown): boolean => parsePcn(text) !== null;

/** The next number of the date form: the serial after the last number's on the same day, else the day's first. */
export function nextPcn(last: unknown, date = new Date()): string {
  const prefix = pcnDatePrefix(date);
  const parsed = parsePcn(last);
  return prefix + serialSuffix(parsed?.prefix === prefix ? parsed.serial + 1 : 0);
}

/** The details that decide a book's next number; the form that edits them has them too. */
export type PcnDetails = Partial<
  Pick<Manifest, 'pcnReuse' | 'pcnPrefix' | 'pcnPad' | 'pcnNext' | 'pcnFixed' | 'pcnLast' | 'pcnHash'> & {
    pcnMode: string;
  }
>;

/** The number that the counter form gives for a value: "ABC-0007". */
export function incrementPcn({ pcnPrefix, pcnPad }: PcnDetails, value: unknown): string {
  const width = clamp(numberOr(pcnPad ?? 4, 0), 0, 12);
  const counter = Math.max(0, numberOr(value, 0));
  return textOf(pcnPrefix) + String(counter).padStart(width, '0');
}

const modeOf = ({ pcnMode }: PcnDetails): PcnMode => PCN_MODES.find((mode) => mode === pcnMode) ?? 'date';

/** The number that an export of content with this fingerprint gets. It changes nothing: see `pcnAfterIssue`. */
export function issuePcn(m: PcnDetails, contentHash: string, date = new Date()): PcnIssue {
  const mode = modeOf(m);
  const last = textOf(m.pcnLast);
  if (mode === 'fixed') return { pcn: textOf(m.pcnFixed).trim(), reused: true, mode };
  if (isSet(m.pcnReuse) && last && contentHash && m.pcnHash === contentHash) return { pcn: last, reused: true, mode };
  const pcn = mode === 'increment' ? incrementPcn(m, m.pcnNext ?? 1) : nextPcn(last, date);
  return { pcn, reused: false, mode };
}

/** What a book's record takes over once a number has been printed. */
export const pcnAfterIssue = (
  m: PcnDetails,
  { pcn, reused, mode }: PcnIssue,
  contentHash: string,
): { pcnLast: string; pcnHash: string; pcnNext?: number } => ({
  pcnLast: pcn,
  pcnHash: contentHash || '',
  ...(mode === 'increment' && !reused && { pcnNext: numberOr(m.pcnNext ?? 1, 0) + 1 }),
});

/** A number as part of a file name that every system accepts. */
export const pcnForFileName = (pcn: string): string =>
  pcn
    // biome-ignore lint/suspicious/noControlCharactersInRegex: Windows refuses them in file names.
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/(?<![. ])[. ]+$/, '');

/** Whether the form of book details holds a last number from which the date form cannot go on. */
export const pcnLastInvalid = (form: PcnDetails & { pcnEnabled?: boolean }): boolean =>
  isSet(form.pcnEnabled) && form.pcnMode === 'date' && textOf(form.pcnLast).trim() !== '' && !isValidPcn(form.pcnLast);

/** The number that a preview of the copyright page shows, from the form as it is edited and the last export preview. */
export function previewPcn(
  form: PcnDetails,
  exported?: { pcn?: string; pcnReused?: boolean; pcnMode?: string } | null,
): string {
  if (form.pcnMode === 'fixed') return textOf(form.pcnFixed).trim();
  if (exported?.pcnReused && form.pcnReuse && exported.pcnMode === form.pcnMode) return exported.pcn ?? '';
  return form.pcnMode === 'increment' ? incrementPcn(form, form.pcnNext) : nextPcn(form.pcnLast);
}
