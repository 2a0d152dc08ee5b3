import { normalizeCaptionStyle } from '../../../shared/book/captions.ts';
import { estimatePages, gutterFor, mergePdfOptions, trimInches } from '../../../shared/book/pdfOptions/index.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { numberOr } from '../../../shared/book/values.ts';
import type { FigureInfo } from '../chapterEditorProps.ts';

const NARROWEST_IN = 0.5;

/** How the print PDF would set the pictures of a book with so many words. */
export function figureInfo(manifest: Manifest, words: number): FigureInfo {
  const options = mergePdfOptions(manifest.pdf);
  const gutter = gutterFor(options, estimatePages(options, words, allChapters(manifest).length));
  const margins = numberOr(options.marginInside, 0) + gutter + numberOr(options.marginOutside, 0);
  return {
    textWidthIn: Math.max(NARROWEST_IN, trimInches(options).w - margins),
    captionStyle: normalizeCaptionStyle(manifest.captionStyle),
    bodySize: options.fontSize,
  };
}
