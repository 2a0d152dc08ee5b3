import { undescribedPictures } from '../../shared/book/epubOptions.ts';
import type { ExportPictures } from '../../shared/export/types.ts';

type Picture = ExportPictures['pictures'][number];

/** What the writer says of one picture. */
export interface DescribedRow {
  picture: Picture;
  text: string;
  isDecorative: boolean;
}

/** The pictures that were found, those that readers hear nothing about first. */
export function describedRows({ pictures, descriptions }: ExportPictures): DescribedRow[] {
  const found = pictures.filter((picture) => picture.found);
  const undescribed = new Set(undescribedPictures(found, descriptions));
  return [...undescribed, ...found.filter((picture) => !undescribed.has(picture))].map((picture) => ({
    picture,
    text: descriptions[picture.src] ?? '',
    isDecorative: !picture.caption && descriptions[picture.src] === '',
  }));
}

/** What a row stores: a text, an empty one for a picture that only decorates, or nothing. */
const storedOf = ({ text, isDecorative }: DescribedRow): string | null => (isDecorative ? '' : text.trim() || null);

/** The changes to the book's descriptions; null takes one out. */
export const descriptionChanges = (
  rows: readonly DescribedRow[],
  { descriptions }: Pick<ExportPictures, 'descriptions'>,
): Record<string, string | null> =>
  Object.fromEntries(
    rows
      .map((row) => [row.picture.src, storedOf(row)] as const)
      .filter(([src, value]) => value !== (descriptions[src] ?? null)),
  );

export const withChanges = (
  descriptions: Record<string, string>,
  changes: Record<string, string | null>,
): Record<string, string> =>
  Object.fromEntries(
    Object.entries({ ...descriptions, ...changes }).filter((entry): entry is [string, string] => entry[1] !== null),
  );

/** "2 of 9 pictures have no caption or description." */
export function pictureCaptionsSummary(undescribed: number, found: number): string {
  if (undescribed === 0)
    return found === 1
      ? 'The picture has a caption or description.'
      : `All ${found} pictures have a caption or description.`;
  if (found === 1) return 'The picture has no caption or description.';
  return `${undescribed} of ${found} pictures ${undescribed === 1 ? 'has' : 'have'} no caption or description.`;
}
