/** The source that an imported picture has in the text of a section, before its id, until it is saved into the book. */
export const IMPORT_IMAGE_PREFIX = 'import-image:';
