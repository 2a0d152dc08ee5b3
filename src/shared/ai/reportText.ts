import { oneLine } from '../book/values.ts';
import type { DetectorWindow } from './types.ts';

/** Lays the passages of a detector's report over the chapter that the report was made for. */

/** The longest stretch of a text that is looked at to name a place in it. */
const EXCERPT = 40;

export interface PangramSegment {
  /** What the report calls the passage: "AI", "Human Written"… */
  label: string;
  words: number;
  confidence: string;
  text: string;
}

export interface PangramMismatch {
  ok: false;
  reason: 'different' | 'differs' | 'reportShorter' | 'chapterShorter';
  /** What stands around the first difference. */
  chapter: string;
  report: string;
  /** Where it is in the chapter's text. */
  at: number;
}

/** A text as it is compared: white space, invisible characters and the form of a letter make no difference. */
interface CompareKey {
  key: string;
  /** For each unit of the key, where the character that it came from begins and ends in the text. */
  from: Uint32Array;
  to: Uint32Array;
}

/** White space, soft hyphens, characters without a width, and what stands for a note or a picture. */
const SKIP = /[\s\u00AD\u200B-\u200D\u2060\uFEFF\uFFFC]/gu;

const SPACE = 32;

/** One character after the other: a letter and its accent that stand apart stay apart. */
const keyOf = (text: string): string =>
  text.replace(/[^\0-\x7F]/gu, (character) => character.normalize('NFKC')).replace(SKIP, '');

function compareKey(text: string): CompareKey {
  const key = text.split('\n').map(keyOf).join(''); // in one piece, a long text costs more than its length
  const [from, to] = [new Uint32Array(key.length), new Uint32Array(key.length)];
  let unit = 0;
  for (let at = 0, end = 0; at < text.length; at = end) {
    const code = text.codePointAt(at)!;
    end = at + (code > 0xffff ? 2 : 1);
    if (code === SPACE) continue;
    const isPlain = code > SPACE && code < 127; // by far the most; the others take their time
    const next = unit + (isPlain ? 1 : keyOf(text.slice(at, end)).length);
    for (; unit < next; unit++) {
      from[unit] = at;
      to[unit] = end;
    }
  }
  return { key, from, to };
}

function snippet(text: string, at: number, before = EXCERPT, after = EXCERPT): string {
  const [start, end] = [Math.max(0, at - before), Math.min(text.length, at + after)];
  const excerpt = oneLine(text.slice(start, end));
  return `${start > 0 ? '…' : ''}${excerpt}${end < text.length ? '…' : ''}`;
}

/** Finds the report's passages in a chapter. All of them together have to be the chapter's text. */
export function matchPangramReport(
  text: string,
  segments: readonly PangramSegment[],
): { ok: true; windows: DetectorWindow[] } | PangramMismatch {
  const chapter = compareKey(text);
  const keys = segments.map((segment) => keyOf(segment.text));
  const report = keys.join('');
  if (report !== chapter.key) return mismatch(text, chapter, segments, report);
  let end = 0;
  const windows = segments.flatMap(({ label, confidence }, at): DetectorWindow[] => {
    const start = end;
    end += keys[at]!.length;
    if (end === start) return [];
    return [{ start: chapter.from[start]!, end: chapter.to[end - 1]!, label, confidence, score: null }];
  });
  return { ok: true, windows };
}

function mismatch(
  text: string,
  chapter: CompareKey,
  segments: readonly PangramSegment[],
  report: string,
): PangramMismatch {
  let same = 0;
  while (same < report.length && report[same] === chapter.key[same]) same++;
  const reportText = segments.map((segment) => segment.text).join(' ');
  const at = chapter.from[same] ?? text.length;
  return {
    ok: false,
    reason: reasonOf(same, report, chapter.key),
    chapter: snippet(text, at),
    report: snippet(reportText, compareKey(reportText).from[same] ?? reportText.length),
    at,
  };
}

function reasonOf(same: number, report: string, chapter: string): PangramMismatch['reason'] {
  if (same === 0) return 'different';
  if (same >= report.length) return 'reportShorter';
  return same >= chapter.length ? 'chapterShorter' : 'differs';
}
