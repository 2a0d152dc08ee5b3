import type { PdfOptions } from '../types.ts';
import { copyRecord, isRecord } from '../values.ts';
import { INDEX_CATEGORIES } from './indexCategories.ts';

/** Border widths in pixels of 1/96 inch. */
export const PICTURE_BORDER = { min: 0.5, max: 12, step: 0.5, width: 1, color: '#000000' } as const;

export const DEFAULT_PDF: Readonly<PdfOptions> = {
  trim: '5.5x8.5',
  customW: 5.5,
  customH: 8.5,
  marginTop: 0.75,
  marginBottom: 0.75,
  marginOutside: 0.6,
  marginInside: 0.5,
  gutterMode: 'auto',
  gutter: 0.25,
  binding: 'perfect',
  font: 'EBGaramond',
  displayFont: '',
  fontSize: 11.5,
  leading: 1.4,
  justify: true,
  hyphenate: true,
  indent: 0.3,
  sceneBreak: 'asterisks',
  sceneBreakSpace: true,
  chapterStart: 'any',
  chapterSink: 0.28,
  headingCase: 'upper',
  leadIn: 'smallcaps',
  halfTitle: false,
  titlePage: true,
  toc: true,
  tocDots: true,
  tocFront: true,
  tocBack: true,
  banner: true,
  includeCover: false,
  titleOpts: {
    layout: 'classic',
    titleScale: 2.7,
    titleCase: 'asis',
    titleTracking: 0,
    showSubtitle: true,
    seriesLine: '',
    showAuthor: true,
    authorText: '',
    authorCase: 'upper',
    ornament: 'none',
    showPublisher: true,
    publisherText: '',
  },
  halfTitleOpts: { titleScale: 1.7, titleCase: 'asis', showSubtitle: false, position: 'third' },
  copyrightOpts: { font: 'body', size: null },
  folio: {
    position: 'bottom-center',
    frontStyle: 'roman',
    frontStart: 'first',
    frontCount: 'all',
    bodyStart: 'firstBody',
    bodyStartAt: 1,
    onOpeners: 'hide',
    onBlank: false,
    onParts: false,
  },
  running: {
    position: 'top',
    verso: 'author',
    recto: 'title',
    versoCustom: '',
    rectoCustom: '',
    partForm: 'heading',
    partJoin: 'comma',
    style: 'smallcaps',
    inFront: false,
    inBack: true,
  },
  draft: { mode: 'none', text: 'DRAFT', marks: false, notes: false },
  output: 'standard',
  printCondition: 'us',
  pictures: {
    mode: 'color',
    auto: true,
    brightness: 0,
    contrast: 0,
    each: {},
    reduce: true,
    upscale: false,
    border: { on: false, width: PICTURE_BORDER.width, color: PICTURE_BORDER.color },
  },
  index: {
    enabled: null,
    provider: '',
    model: '',
    categories: Object.fromEntries(INDEX_CATEGORIES.map(({ id }) => [id, true])),
    crossRefs: true,
  },
};

type Fields = Record<string, unknown>;

const knownEntries = (stored: Fields, defaults: Fields): [string, unknown][] =>
  Object.entries(stored).filter(([key]) => Object.hasOwn(defaults, key));

/**
 * The complete options of a book from whatever its record holds. Only the shape is made sure of: a stored value
 * stands in for its default as it is, and each reader of an option has a fallback of its own.
 */
export function mergePdfOptions(saved: unknown): PdfOptions {
  const options = structuredClone(DEFAULT_PDF) as PdfOptions & Fields;
  if (!isRecord(saved)) return options;
  const merged: Fields = options;
  for (const [key, value] of knownEntries(saved, merged)) {
    const group = merged[key];
    if (!isRecord(group)) {
      merged[key] = value;
    } else if (isRecord(value)) {
      for (const [name, option] of knownEntries(value, group)) {
        const inner = group[name];
        group[name] = isRecord(inner) && isRecord(option) ? { ...inner, ...copyRecord(option) } : option;
      }
    }
  }
  return options;
}
