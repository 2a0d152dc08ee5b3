import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import type { Manuscript } from './boundaries.ts';
import { bareNumber, isTitleLike } from './headings.ts';

/** One word and a number, with or without a title: "Kapitel 1", "Chapitre II : La mer". */
const COUNTED_RE = /^(\p{L}+)\s+(\d{1,3}|[IVXLC]{1,7})(?=$|[\s:.\-–—,])/u;

/**
 * The headings of chapters that are counted in another language, and have most of the text below them. Where one such heading
 * stands right above another, "Teil 1" above "Kapitel 1", it counts the parts.
 */
export function countedChapters({ paras, classes }: Manuscript): { places: Set<number>; level: number } | undefined {
  const series = countedSeries(paras, (_, at) => classes[at]!.type === 'heading');
  const counted = new Set(series.flat());
  const [chapters] = series
    .filter((places) => !places.some((at) => counted.has(at + 1)))
    .map((places) => ({ places: new Set(places), level: paras[places[0]!]!.level! }))
    .sort((a, b) => a.level - b.level);
  return chapters && holdMost(paras, chapters.places, chapters.level) ? chapters : undefined;
}

/** Lines that look like such headings, in a text without any. */
export function countedLines({ paras }: Manuscript): Set<number> {
  const series = countedSeries(paras, ({ text, isCaption }) => !isCaption && isTitleLike(text));
  const [longest = []] = series.sort((a, b) => b.length - a.length);
  const lines = new Set(longest);
  return holdMost(paras, lines, 0) ? lines : new Set();
}

/** Where paragraphs count up with the same word. */
function countedSeries(
  paras: readonly ImportParagraph[],
  counts: (para: ImportParagraph, at: number) => boolean,
): number[][] {
  const series = new Map<string, { last: number; places: number[] }>();
  for (const [at, para] of paras.entries()) {
    const [, word = '', token = ''] = (counts(para, at) && COUNTED_RE.exec(para.text.trim())) || [];
    const number = bareNumber(token);
    const count = series.get(word) ?? { last: 0, places: [] };
    // Some books count the chapters of each part.
    if (number !== count.last + 1 && number !== 1) continue;
    count.last = number;
    count.places.push(at);
    series.set(word, count);
  }
  return [...series.values()].map(({ places }) => places).filter(({ length }) => length >= 2);
}

/** Whether most of a text stands below these headings, each up to the next one of their level or a higher one. */
function holdMost(paras: readonly ImportParagraph[], headings: ReadonlySet<number>, level: number): boolean {
  let isBelow = false;
  let [below, all] = [0, 0];
  for (const [at, { text, level: own }] of paras.entries()) {
    if (headings.has(at) || (own !== null && own <= level)) isBelow = headings.has(at);
    all += text.length;
    if (isBelow) below += text.length;
  }
  return below > all / 2;
}
