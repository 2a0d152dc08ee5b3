import { oneLine } from '../book/values.ts';

/** The source that an imported picture has in the text of a section, before its id, until it is saved into the book. */
export const IMPORT_IMAGE_PREFIX = 'import-image:';

/** Names one place where a picture is shown: the same one can come again, with another caption. */
export const captionKey = (imageId: string, caption: string): string => `${imageId} ${oneLine(caption)}`;
