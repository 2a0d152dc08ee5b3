import { oneLine } from '../book/values.ts';
import type { PdfTextItem } from '../import/types.ts';
import type { PangramMismatch, PangramSegment } from './reportText.ts';

/** Reads the report that the Pangram website gives as a PDF. */

/** Where a text can be checked without a key. */
export const PANGRAM_WEBSITE = 'https://www.pangram.com/';
export const PANGRAM_HOST = 'pangram.com';

interface PangramSummary {
  aiPercent: number;
  assistedPercent: number;
  humanPercent: number;
  /** The first sentence of the summary; empty for none, as all that follows. */
  headline: string;
  version: string;
  reportDate: string;
  reportId: string;
  words: number;
}

export type PangramReport =
  { ok: true; segments: PangramSegment[]; summary: PangramSummary } | { ok: false; error: string };

export const PANGRAM_MISMATCH_MESSAGES: Record<PangramMismatch['reason'], string> = {
  different: 'This report is for a different text.',
  differs: `The report’s text differs from this chapter’s. The chapter may have changed since its text was copied: copy it again, check it on ${PANGRAM_HOST} and import the new report.`,
  reportShorter:
    'The report ends before the chapter does. Check the whole chapter’s text at once, then import the new report.',
  chapterShorter: 'The report has more text than this chapter.',
};

const HEADER = /^(.{1,40}?)\s+([\d,]+)\s+Words?\s+(Low|Medium|High)\s+Confidence$/i;
const FOOTER = /\bPage\s+\d+\s*\/\s*\d+$/;
const REPORT_ID = /\b[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}\b/i;

/** Pieces whose baselines are no further apart stand in one line, in points. */
const SAME_LINE = 2;
/** A wider gap between two pieces is a space. */
const WORD_GAP = 1;
/** A number that is smaller than so much of the text around it counts something, and is no part of that text. */
const SMALL_TYPE = 0.8;

const numberOf = (text: string | undefined): number => Number(text?.replaceAll(',', ''));

/** The lines of a page from top to bottom. */
function pageLines(items: readonly PdfTextItem[]): string[] {
  const heights = items.flatMap(({ s, h }) => (h > 0 && s.trim() ? h : [])).sort((a, b) => a - b);
  const bodySize = heights[Math.floor(heights.length / 2)] ?? 0;
  const rows: { y: number; text: string; end?: number | undefined }[] = [];
  for (const { s, x, y, w, h } of items) {
    if (/^\d+$/.test(s.trim()) && h > 0 && h < SMALL_TYPE * bodySize) continue;
    let row = rows.find((candidate) => Math.abs(candidate.y - y) <= SAME_LINE);
    if (!row) {
      row = { y, text: '' };
      rows.push(row);
    }
    const isApart = row.end !== undefined && x > row.end + WORD_GAP;
    if (isApart && !/\s$/.test(row.text) && !/^\s/.test(s)) row.text += ' ';
    row.text += s;
    row.end = w > 0 ? x + w : undefined;
  }
  return rows
    .sort((a, b) => b.y - a.y)
    .map(({ text }) => oneLine(text))
    .filter(Boolean);
}

/** The passages and the summary of a report, from the text of its pages. */
export function parsePangramReport(pages: readonly (readonly PdfTextItem[])[]): PangramReport {
  const firstPage = oneLine((pages[0] ?? []).map(({ s }) => s).join(' '));
  if (!/\bPangram\b/i.test(firstPage) || !/AI Detection Report/i.test(firstPage))
    return {
      ok: false,
      error: `This PDF is not a Pangram AI detection report. Open the check’s result on ${PANGRAM_HOST} and download it as PDF.`,
    };
  const footers: string[] = [];
  const lines = pages.flatMap((page) => {
    const body = pageLines(page);
    while (FOOTER.test(body.at(-1) ?? '')) footers.push(body.pop()!);
    return body;
  });
  const segments = segmentsOf(lines);
  if (!segments.length) return { ok: false, error: 'This Pangram report lists no passages of text.' };
  return { ok: true, segments, summary: summaryOf(firstPage, [...footers, ...lines].join(' '), segments) };
}

/** What stands before the first header belongs to no passage. */
function segmentsOf(lines: readonly string[]): PangramSegment[] {
  const segments: (Omit<PangramSegment, 'text'> & { lines: string[] })[] = [];
  for (const line of lines) {
    const [, label, words, confidence] = HEADER.exec(line) ?? [];
    if (!label || !confidence) {
      segments.at(-1)?.lines.push(line);
      continue;
    }
    const sureness = confidence.charAt(0).toUpperCase() + confidence.slice(1).toLowerCase();
    segments.push({ label: label.trim(), words: numberOf(words), confidence: sureness, lines: [] });
  }
  return segments.map(({ lines, ...segment }) => ({ ...segment, text: lines.join(' ') }));
}

function summaryOf(firstPage: string, whole: string, segments: readonly PangramSegment[]): PangramSummary {
  const total = segments.reduce((sum, { words }) => sum + words, 0) || 1;
  const group = (pattern: RegExp) => pattern.exec(firstPage)?.[1];
  const share = (printed: RegExp, label: RegExp) => {
    const percent = Number(group(printed) ?? Number.NaN);
    if (!Number.isNaN(percent)) return percent;
    const words = segments.reduce((sum, segment) => sum + (label.test(segment.label) ? segment.words : 0), 0);
    return Math.round((words / total) * 1000) / 10;
  };
  return {
    aiPercent: share(/(?<![\d.])([\d.]+)\s*%\s*of the\s+document\s+AI\s+Generated/i, /^AI$|generated/i),
    assistedPercent: share(/(?<![\d.])([\d.]+)\s*%\s*of the\s+document\s+AI\s+Assisted/i, /assist/i),
    humanPercent: share(/(?<![\d.])([\d.]+)\s*%\s*of the\s+document\s+Human\s+Written/i, /human/i),
    headline: group(/Summary\s+(\S.*?\.)\s/) ?? '',
    version: group(/\b(Pangram\s+[\d.]+)/i) ?? '',
    reportDate: group(/AI Detection Report.*?\s([A-Z][a-z]{2,8}\.? \d{1,2}, \d{4})\b/) ?? '',
    reportId: REPORT_ID.exec(whole)?.[0] ?? '',
    words: numberOf(group(/(?<![\d,])([\d,]+)\s+Words\b/)) || total,
  };
}
