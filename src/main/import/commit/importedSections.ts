import { IMPORT_IMAGE_PREFIX } from '../../../shared/import/pictures.ts';
import type { ImportRequest } from '../../../shared/import/types.ts';
import type { StructureSpec } from '../../../shared/library/types.ts';
import { LibraryError } from '../../libraryError.ts';
import type { ImportPictures, ImportReview } from '../analysis/index.ts';
import { keepPictures, textByCaption } from './keepPictures.ts';
import { sectionsToStructure } from './sectionsToStructure.ts';

export interface ImportedSections {
  structure: StructureSpec;
  /** The chosen pictures by their places in the book, where the chapters name them already. */
  files: Map<string, Uint8Array>;
  /** How many were chosen: two that look the same are one file. */
  importedPictures: number;
}

const SOURCE = new RegExp(`${IMPORT_IMAGE_PREFIX}([\\w-]+)(?=[ )])`, 'g');

/** The chapters that the writer chose in the review, with the pictures that go with them. */
export function importedSections(
  review: ImportReview,
  { sections, images }: Pick<ImportRequest, 'sections' | 'images'>,
): ImportedSections {
  const current = review.picturesOf(images.token);
  const items: ImportPictures['items'] = current?.items ?? new Map();
  const imported = sections.filter(({ kind }) => kind !== 'skip');
  const shown = new Set(imported.flatMap(({ md }) => [...md.matchAll(SOURCE)].map(([, id]) => id)));
  const keep = [...new Set(images.keep)].filter((id) => items.has(id) && shown.has(id));
  const kept = new Set(keep);
  // Of a manuscript that is no longer under review, nobody knows which captions were text: all of them stay.
  const textFor = current ? textByCaption(current.captions) : (_id: string, caption: string) => `*${caption}*`;
  const withPictures = (md: string) =>
    keepPictures(md, kept, textFor).replace(SOURCE, (source, id) => items.get(id)?.src ?? source);
  const structure = sectionsToStructure(sections.map((section) => ({ ...section, md: withPictures(section.md) })));
  if (!Object.values(structure).some((list) => list.length))
    throw new LibraryError('EMPTY', 'Nothing to import — every section is set to "Skip".');
  const files = keep.map((id) => items.get(id)!).map(({ src, data }) => [src, data] as const);
  return { structure, files: new Map(files), importedPictures: keep.length };
}
