import { type ChapterNode, chapterToMd } from '../book/markdown/index.ts';
import { cleanNumbering, seriesNumeral } from '../book/series.ts';
import type { ChapterEntry, Manifest, Run } from '../book/types.ts';
import { recordOf, textOf } from '../book/values.ts';
import type { SeriesManifest } from '../characters/types.ts';
import type { SeriesPageSettings } from './types.ts';

const LONGEST_BLURB = 2000;

/** The settings of the page about a series in its books' exports, from whatever was stored. */
export function cleanSeriesPage(raw: unknown): SeriesPageSettings {
  const { enabled, place, toc, blurb } = recordOf(raw);
  return {
    enabled: enabled === true,
    place: place === 'front' ? 'front' : 'back',
    toc: toc === true,
    blurb: textOf(blurb).slice(0, LONGEST_BLURB),
  };
}

export const SERIES_PAGE_ID = '__series';

/** A book as the series page lists it; an empty author or number is left out. */
export interface ListedBook {
  title: string;
  author: string;
  number: string;
}

export interface SeriesPageContent {
  series: Pick<SeriesManifest, 'name' | 'numbering'>;
  page: SeriesPageSettings;
  /** In reading order. */
  books: readonly ListedBook[];
}

/** A book with the page about its series as one more chapter: the first of all, or the last. */
export function addSeriesPage(
  manifest: Manifest,
  texts: Readonly<Record<string, string>>,
  content: SeriesPageContent,
): { manifest: Manifest; texts: Record<string, string> } {
  const { series, page } = content;
  const chapter: ChapterEntry = {
    type: 'chapter',
    id: SERIES_PAGE_ID,
    title: series.name,
    file: '',
    toc: page.toc,
    seriesPage: true,
  };
  const { front, back } = manifest;
  return {
    manifest: {
      ...manifest,
      front: page.place === 'front' ? [chapter, ...front] : front,
      back: page.place === 'back' ? [...back, chapter] : back,
    },
    texts: { ...texts, [SERIES_PAGE_ID]: seriesPageText(content) },
  };
}

function seriesPageText({ series, page, books }: SeriesPageContent): string {
  const { word, numerals } = cleanNumbering(series.numbering);
  const hasAuthors = new Set(books.map(({ author }) => author)).size > 1;
  const lines = page.blurb.split(/\r\n?|\n/).filter((line) => line.trim());
  const blurb = lines.map((text): ChapterNode => ({ type: 'p', runs: [{ text }] }));
  const list = books.map(({ title, author, number }): ChapterNode => {
    const place = number && [word, seriesNumeral(number, numerals)].filter(Boolean).join(' ');
    const runs: Run[] = [{ text: title, i: true }];
    if (place) runs.unshift({ text: `${place}: ` });
    if (hasAuthors && author) runs.push({ text: ` by ${author}` });
    return { type: 'p', runs };
  });
  return chapterToMd([...blurb, ...list]);
}
