const counts = new Intl.NumberFormat(); // making one takes longer than using it

/** A count with the digit grouping of the window's locale. */
export function formatCount(count?: number | null): string {
  return counts.format(count || 0);
}

/** A count and its noun: "1 book", "3,000 books". */
export function countOf(count: number, noun: string, plural = `${noun}s`): string {
  return `${formatCount(count)} ${count === 1 ? noun : plural}`;
}

const UNITS = ['KB', 'MB', 'GB', 'TB'];

/** A size for a sentence: "820 KB", "1.4 MB". */
export function formatBytes(bytes: number): string {
  let size = bytes / 1024;
  let unit = 0;
  while (size >= 999.5 && unit < UNITS.length - 1) {
    size /= 1024;
    unit++;
  }
  const digits = unit && size < 9.95 ? 1 : 0;
  return `${Math.max(size, bytes ? 1 : 0).toLocaleString(undefined, { maximumFractionDigits: digits })} ${UNITS[unit]}`;
}

const SHORT_DATES = {
  today: { hour: 'numeric', minute: '2-digit' },
  thisYear: { month: 'short', day: 'numeric' },
  earlier: { month: 'short', day: 'numeric', year: 'numeric' },
} as const;
/** Making one takes a millisecond, and a chapter can have many comments. */
const shortDates = new Map<keyof typeof SHORT_DATES, Intl.DateTimeFormat>();

/** When something was last touched, for a place with little room: "21:02", "28 Dec", "28 Dec 2025". */
export function shortDateText(stamp: string): string {
  const then = new Date(stamp);
  if (!then.getTime()) return '';
  const now = new Date();
  const isToday = then.toDateString() === now.toDateString();
  const form = isToday ? 'today' : then.getFullYear() === now.getFullYear() ? 'thisYear' : 'earlier';
  const format = shortDates.get(form) ?? new Intl.DateTimeFormat(undefined, SHORT_DATES[form]);
  shortDates.set(form, format);
  return format.format(then);
}

/** The last part of a path, whichever system it comes from. */
export const fileNameOf = (path: string): string => path.replace(/^.*[\\/]/s, '');
