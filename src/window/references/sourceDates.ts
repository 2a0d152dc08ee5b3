import type { SourceDate } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'];

const CIRCA = /^(?:circa|ca\.|c\.)\s*/i;
const NUMBERS = /^(-?\d{1,4})(?:-(\d{1,2})(?:-(\d{1,2}))?)?$/;
const YEARS = /^(\d{3,4})\s*[-–—/]\s*(\d{3,4})$/;
const WORDS = /^(?:(\d{1,2})\s+)?([a-z]{3,})\.?\s+(?:(\d{1,2}),?\s+)?(\d{3,4})$/i;
const LAST_DAY = 31;

function dateParts(text: string): number[][] | undefined {
  const numbers = NUMBERS.exec(text);
  if (numbers) return [numbers.slice(1).filter(Boolean).map(Number)];
  const years = YEARS.exec(text);
  if (years) return [[Number(years[1])], [Number(years[2])]];
  const words = WORDS.exec(text);
  if (!words) return undefined;
  const month = MONTHS.indexOf(words[2]!.slice(0, 3).toLowerCase()) + 1;
  const day = Number(words[1] ?? words[3] ?? 0);
  if (!month || day > LAST_DAY) return undefined;
  return [[Number(words[4]), month, ...(day ? [day] : [])]];
}

/** A date as the writer typed it; null when there is none. What is no date that we can read stays as it is. */
export function parseDate(typed: string): SourceDate | null {
  const text = typed.trim();
  if (!text) return null;
  const exact = text.replace(CIRCA, '');
  const parts = dateParts(exact);
  if (!parts) return { literal: text };
  return { 'date-parts': parts, ...(exact !== text && { circa: true }) };
}

const LAST_MONTH = 12;

/** The same for the form: "1914-18" are two years, and no month. */
export function typedDate(typed: string): SourceDate | null {
  const date = parseDate(typed);
  const isWrong = date?.['date-parts']?.some(([, month = 1]) => month > LAST_MONTH);
  return isWrong ? { literal: typed.trim() } : date;
}

export function formatDate(date: SourceDate | null | undefined): string {
  if (typeof date !== 'object' || date === null) return '';
  if (date.literal !== undefined) return textOf(date.literal);
  const parts = date['date-parts'];
  if (!parts?.length) return textOf(date.raw);
  const written = parts.map(([year, ...rest]) =>
    [year, ...rest.map((part) => String(part).padStart(2, '0'))].join('-'),
  );
  return `${date.circa ? 'c. ' : ''}${written.join('–')}`;
}
