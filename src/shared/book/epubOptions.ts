import { activeIsbns, type CopyrightDetails } from './copyright.ts';
import { IMAGE_DIR } from './images/index.ts';
import { seriesLineText } from './series.ts';
import type { EpubOptions, IsbnEntry, Manifest, SeriesNumbering } from './types.ts';
import { cutText, idIn, isRecord, oneLine, recordOf } from './values.ts';

export * from './languages.ts';

export const DEFAULT_EPUB: Readonly<EpubOptions> = {
  titlePage: true,
  cover: true,
  contentsPage: true,
  tocSubheadings: false,
  copyrightAtEnd: true,
  pictures: 'ereader',
  opening: 'plain',
  sceneBreak: 'asterisks',
  pcnOnTitlePage: false,
  titleSubtitle: true,
  titlePublisher: true,
  titleSeries: true,
  titleIsbn: false,
  banner: true,
  showIsbns: null,
};

/** How far pictures and the cover are reduced, in pixels on the longest side (0 keeps them), and their JPEG quality. */
export const EPUB_PICTURE_SIZES = [
  { id: 'ereader', label: 'Sized for e-readers (recommended)', maxPx: 1600, coverPx: 2560, quality: 85 },
  { id: 'small', label: 'Smallest file', maxPx: 1000, coverPx: 1600, quality: 75 },
  { id: 'original', label: 'Full size, as in the book', maxPx: 0, coverPx: 0, quality: null },
] as const;

export const CHAPTER_OPENINGS = [
  { id: 'plain', label: 'Plain' },
  { id: 'smallcaps', label: 'Small capitals on the first words' },
  { id: 'dropcap', label: 'Drop cap' },
  { id: 'dropcap-smallcaps', label: 'Drop cap and small capitals' },
] as const;

/** The marks of scene breaks; those without a text are drawn. */
export const EPUB_SCENE_BREAKS = [
  { id: 'asterisks', label: 'Three asterisks (* * *)', text: '* * *' },
  { id: 'asterism', label: 'Asterism (⁂)', text: '⁂' },
  { id: 'fleuron', label: 'Fleuron (❦)', text: '❦' },
  { id: 'rule', label: 'A short line', text: null },
  { id: 'space', label: 'Blank space', text: null },
] as const;

/** The options that are no switches: each has values of its own to be held to. */
type EpubChoices = {
  [key in keyof EpubOptions as EpubOptions[key] extends boolean | null ? never : key]: EpubOptions[key];
};

/** The complete options from any stored value; what is invalid takes its default. */
export function mergeEpubOptions(saved: unknown): EpubOptions {
  const stored = recordOf(saved);
  const switches = Object.entries(stored).filter(
    ([key, value]) => typeof value === 'boolean' && Object.hasOwn(DEFAULT_EPUB, key),
  );
  const choices: EpubChoices = {
    pictures: idIn(EPUB_PICTURE_SIZES, stored.pictures, DEFAULT_EPUB.pictures),
    opening: idIn(CHAPTER_OPENINGS, stored.opening, DEFAULT_EPUB.opening),
    sceneBreak: idIn(EPUB_SCENE_BREAKS, stored.sceneBreak, DEFAULT_EPUB.sceneBreak),
  };
  return { ...DEFAULT_EPUB, ...Object.fromEntries(switches), ...choices };
}

const DESCRIPTION_MAX = 1000;
const PATH_MAX = 300;

/** Picture descriptions in their stored form: by path inside `images/`, each on one line. */
export const cleanPictureDescriptions = (map: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(recordOf(map))
      .filter(([src, text]) => src.startsWith(`${IMAGE_DIR}/`) && src.length <= PATH_MAX && typeof text === 'string')
      .map(([src, text]) => [src, cutText(oneLine(text), DESCRIPTION_MAX)]),
  );

/** The series line of a book; empty for a book in no series. */
export const seriesLine = (
  m: Pick<Manifest, 'series' | 'seriesNumber'> | null | undefined,
  numbering?: SeriesNumbering | null,
): string => seriesLineText(m?.series, m?.seriesNumber, numbering);

/** The ISBN types that belong to an e-book. */
const EBOOK_ISBN_TYPES: readonly string[] = ['ebook', 'epub', 'kindle'];

export const ebookIsbns = (m: CopyrightDetails): IsbnEntry[] =>
  activeIsbns(m).filter(({ type }) => EBOOK_ISBN_TYPES.includes(type));

export const hasEbookIsbn = (m: CopyrightDetails): boolean => ebookIsbns(m).length > 0;

/** Whether the e-book's copyright page lists ISBNs: as the writer chose, else when one of them is the e-book's. */
export const epubShowsIsbns = (m: CopyrightDetails, options?: Pick<EpubOptions, 'showIsbns'> | null): boolean =>
  options?.showIsbns ?? hasEbookIsbn(m);

interface DescribedPicture {
  src: string;
  caption?: string;
}

const entryOf = (descriptions: unknown, src: string): unknown =>
  isRecord(descriptions) && Object.hasOwn(descriptions, src) ? descriptions[src] : undefined;

/** What e-readers speak for a picture: its description, else its caption, else nothing. */
export function pictureDescription({ src, caption }: DescribedPicture, descriptions?: unknown): string {
  const description = entryOf(descriptions, src);
  return typeof description === 'string' && description ? description : (caption ?? '');
}

/** The text alternative of a picture, never empty. */
export const pictureAlt = (picture: DescribedPicture, descriptions?: unknown): string =>
  pictureDescription(picture, descriptions) || 'image';

/** The pictures that readers would hear nothing about. One marked as decorative has an entry and is not among them. */
export const undescribedPictures = <Picture extends DescribedPicture & { found?: boolean }>(
  pictures?: readonly Picture[] | null,
  descriptions?: unknown,
): Picture[] =>
  (pictures ?? []).filter(({ src, caption, found }) => found && !caption && entryOf(descriptions, src) === undefined);
