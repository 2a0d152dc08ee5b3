import type { DetectorWindow } from '../../../shared/ai/types.ts';
import { oneLine, stringOf, withPlainQuotes } from '../../../shared/book/values.ts';
import type { Json } from '../client/index.ts';

/** Where a piece of text stands in the text that was sent. */
export interface Place {
  start: number;
  end: number;
}

const PROBE_LENGTH = 40;

const plain = (text: string) => oneLine(withPlainQuotes(text));

/** Finds segments that a service gives by their text alone, each behind the one before it. Some are nowhere. */
export function locateSegments(text: string, segments: readonly string[]): (Place | undefined)[] {
  const plainText = plain(text);
  const find = (words: string, from: number) => {
    const found = text.indexOf(words, from);
    return found >= 0 ? found : text.indexOf(words);
  };
  // Offsets in the plain text hold in the text itself only if nothing became shorter.
  const findPlain = (words: string, from: number) =>
    plainText.length === text.length ? plainText.indexOf(plain(words), from) : -1;

  let cursor = 0;
  return segments.map((segment) => {
    const words = segment.trim();
    if (!words) return undefined;
    const whole = find(words, cursor);
    if (whole >= 0) {
      cursor = whole + words.length;
      return { start: whole, end: cursor };
    }
    const probe = words.slice(0, PROBE_LENGTH);
    const exact = text.indexOf(probe, cursor);
    const start = exact >= 0 ? exact : findPlain(probe, cursor);
    if (start < 0) return undefined;
    cursor = start + 1;
    return { start, end: Math.min(text.length, start + words.length) };
  });
}

/** Joins flagged passages that only white space parts. */
export function mergeAdjacent(text: string, windows: readonly DetectorWindow[]): DetectorWindow[] {
  const joined: DetectorWindow[] = [];
  for (const next of windows.toSorted((a, b) => a.start - b.start)) {
    const last = joined.at(-1);
    if (last?.label === next.label && !text.slice(last.end, next.start).trim())
      joined.splice(-1, 1, { ...last, end: Math.max(last.end, next.end), score: higher(last.score, next.score) });
    else joined.push(next);
  }
  return joined;
}

const higher = (a: number | null, b: number | null) => (a === null || b === null ? (a ?? b) : Math.max(a, b));

export const finiteOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null;

/** For services that say no more of a passage than how sure they are. */
export const aiWindow = ({ start, end }: Place, score: unknown): DetectorWindow => ({
  start,
  end,
  label: 'AI-Generated',
  score: finiteOrNull(score),
  confidence: '',
});

/** For each code point of a text its offset in UTF-16 units, and behind them the text's length. */
function cpToUtf16Map(text: string): number[] {
  const map: number[] = [];
  let offset = 0;
  for (const character of text) {
    map.push(offset);
    offset += character.length;
  }
  return [...map, offset];
}

const WINDOW_PROBE_LENGTH = 80;
/** How far before the last passage the next one may begin. */
const OVERLAP = 50;

/** Places windows that are given by their text and by offsets in code points, which can be wrong. */
export function locateWindows(text: string, windows: Json[]): DetectorWindow[] {
  const offsets = cpToUtf16Map(text);
  const offsetOf = (index: unknown) =>
    Number.isInteger(index) && Number(index) >= 0 ? (offsets[Number(index)] ?? Number(index)) : undefined;
  let cursor = 0;

  const place = ({ start_index, end_index, text: given }: Json): Partial<Place> => {
    const start = offsetOf(start_index);
    const end = offsetOf(end_index);
    const words = stringOf(given).trim();
    const isRight =
      start !== undefined &&
      end !== undefined &&
      end > start &&
      end <= text.length &&
      (!words || oneLine(text.slice(start, end)) === oneLine(words));
    if (isRight || !words) return { start, end };
    const probe = words.slice(0, WINDOW_PROBE_LENGTH);
    const near = text.indexOf(probe, Math.max(0, cursor - OVERLAP));
    const found = near >= 0 ? near : text.indexOf(probe);
    return found < 0 ? { start, end } : { start: found, end: found + words.length };
  };

  return windows.flatMap((window) => {
    const { start, end: wanted = 0 } = place(Object(window));
    const end = Math.min(text.length, wanted);
    if (start === undefined || end <= start) return [];
    cursor = end;
    const { label, ai_assistance_score: score, confidence, is_humanized: humanized } = window;
    return {
      start,
      end,
      label: String(label ?? ''),
      score: finiteOrNull(score),
      confidence: String(confidence ?? ''),
      humanized: Boolean(humanized),
    };
  });
}
