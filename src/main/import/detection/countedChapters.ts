import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import type { Manuscript } from './boundaries.ts';
import { bareNumber } from './headings.ts';

/** One word and a number, with or without a title: "Kapitel 1", "Chapitre II : La mer". */
const COUNTED_RE = /^(\p{L}+)\s+(\d{1,3}|[IVXLC]{1,7})(?=$|[\s:.\-–—,])/u;

/**
 * The headings of chapters that are counted in another language, and have most of the text below them. Where one such heading
 * stands right above another, "Teil 1" above "Kapitel 1", it counts the parts.
 */
export function countedChapters({ paras, classes }: Manuscript): { places: Set<number>; level: number } | undefined {
  const counts = new Map<string, { last: number; places: number[] }>();
  for (const [at, { type }] of classes.entries()) {
    const [, word = '', token = ''] = (type === 'heading' && COUNTED_RE.exec(paras[at]!.text.trim())) || [];
    const number = bareNumber(token);
    const count = counts.get(word) ?? { last: 0, places: [] };
    // Some books count the chapters of each part.
    if (number !== count.last + 1 && number !== 1) continue;
    count.last = number;
    count.places.push(at);
    counts.set(word, count);
  }
  const series = [...counts.values()].map(({ places }) => places).filter(({ length }) => length >= 2);
  const counted = new Set(series.flat());
  const [chapters] = series
    .filter((places) => !places.some((at) => counted.has(at + 1)))
    .map((places) => ({ places: new Set(places), level: paras[places[0]!]!.level! }))
    .sort((a, b) => a.level - b.level);
  return chapters && holdMost(paras, chapters.places, chapters.level) ? chapters : undefined;
}

/** Whether most of a text stands below these headings, each up to the next one of their level or a higher one. */
function holdMost(paras: readonly ImportParagraph[], headings: ReadonlySet<number>, level: number): boolean {
  let isBelow = false;
  let [below, all] = [0, 0];
  for (const [at, { text, level: own }] of paras.entries()) {
    if (own !== null && own <= level) isBelow = headings.has(at);
    all += text.length;
    if (isBelow) below += text.length;
  }
  return below > all / 2;
}
