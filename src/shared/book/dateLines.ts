/** A date as a diary writes it. */
export interface EntryDate {
  /** 0 to 11. */
  month: number;
  day: number;
  year?: number;
  /** 0 for Sunday. */
  weekday?: number;
}

/** A line right under a date: another date, or a weekday alone. */
export type DayLine = EntryDate | { month?: undefined; weekday: number };

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'];
const WEEKDAYS = ['su', 'mo', 'tu', 'we', 'th', 'fr', 'sa'];
/** As in a leap year: February 29 counts in every year. */
const MONTH_LENGTHS = [31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

const MONTH = String.raw`(?<month>jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sep(?:t(?:ember)?)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)\.?`;
const WEEKDAY =
  '(?:sun(?:day)?|mon(?:day)?|tue(?:s(?:day)?)?|wed(?:s|nesday)?|thu(?:r(?:s(?:day)?)?)?|fri(?:day)?|sat(?:urday)?)';
const DAY = String.raw`(?<day>\d{1,2})(?:st|nd|rd|th)?`;
const YEAR = String.raw`(?:(?:,\s*|\s+)(?<year>['’]?\d{2}|\d{4}))?`;

const FORMS = [
  String.raw`${MONTH}\s+${DAY}${YEAR}`,
  String.raw`(?:the\s+)?${DAY}\s+(?:of\s+)?${MONTH}${YEAR}`,
  String.raw`(?<year>\d{4})-(?<number>\d\d)-(?<day>\d\d)`,
  String.raw`(?<number>\d{1,2})[/.-](?<day>\d{1,2})[/.-](?<year>\d{4}|\d{2})`,
].map(
  (form) => new RegExp(String.raw`^(?:(?<before>${WEEKDAY})\.?[,\s]+)?${form}(?:[,\s]+(?<after>${WEEKDAY})\.?)?$`, 'i'),
);
const NUMERIC = FORMS.at(-1);
const WEEKDAY_ALONE = new RegExp(String.raw`^${WEEKDAY}\.?$`, 'i');

const LONGEST = 60;

/** The date that a paragraph consists of, or none when it holds anything else. */
export function parseDateLine(text: string): EntryDate | undefined {
  const line = clean(text);
  if (line.length > LONGEST || !/\d/.test(line)) return undefined;
  const form = FORMS.find((pattern) => pattern.test(line));
  const parts = form?.exec(line)?.groups;
  if (!parts) return undefined;
  let month = parts.month ? MONTHS.indexOf(parts.month.slice(0, 3).toLowerCase()) : Number(parts.number) - 1;
  let day = Number(parts.day);
  // 13/5/74 can only be the 13th of May.
  if (form === NUMERIC && month > 11 && day <= 12) [month, day] = [day - 1, month + 1];
  if (!(day >= 1 && day <= (MONTH_LENGTHS[month] ?? 0))) return undefined;
  const weekday = parts.before ?? parts.after;
  return {
    month,
    day,
    ...(parts.year && { year: fullYear(parts.year) }),
    ...(weekday && { weekday: weekdayNumber(weekday) }),
  };
}

const weekdayNumber = (name: string): number => WEEKDAYS.indexOf(name.slice(0, 2).toLowerCase());

function fullYear(written: string): number {
  const year = Number(written.replace(/\D/g, ''));
  if (written.length === 4) return year;
  return year + (year < 50 ? 2000 : 1900);
}

/** A text without the emphasis around the whole of it. */
export function unwrap(text: string): string {
  let inner = text.trim();
  for (let times = 0; times < 2; times++) {
    const mark = ['***', '**', '__', '*', '_'].find(
      (sign) => inner.length > 2 * sign.length && inner.startsWith(sign) && inner.endsWith(sign),
    );
    if (mark) inner = inner.slice(mark.length, -mark.length).trim();
  }
  return inner;
}

const clean = (text: string): string =>
  unwrap(text)
    .replace(/\\([.()[\]-])/g, '$1')
    .replace(/(?<![.:;,])[.:;,]+$/, '')
    .replace(/\s+/g, ' ')
    .trim();

/** A date or a weekday, with or without an editor's note in brackets after it. */
export function parseDayLine(text: string): DayLine | undefined {
  const line = clean(clean(text).replace(/(?<!\s)\s*(\*?)\[[^\][]*\]\1$/, ''));
  return WEEKDAY_ALONE.test(line) ? { weekday: weekdayNumber(line) } : parseDateLine(line);
}

export function repeatsDate(day: DayLine, date: EntryDate): boolean {
  if (day.month !== undefined)
    return day.month === date.month && day.day === date.day && (!day.year || !date.year || day.year === date.year);
  const weekday = date.weekday ?? (date.year === undefined ? undefined : weekdayOf(date.year, date.month, date.day));
  return weekday === undefined || weekday === day.weekday;
}

const weekdayOf = (year: number, month: number, day: number): number =>
  new Date(new Date(0).setUTCFullYear(year, month, day)).getUTCDay();
