import { recordOf, textOf } from '../book/values.ts';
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
