import { extendedName } from '../fittingName.ts';

/** The time in the name of a kept copy, as `versionStamp` writes it. */
export const STAMP = String.raw`\d{8}-\d{6}-\d{3}Z`;

/** Byte-for-byte copies of chapter files, recognised by the end of their names. */
export const ORIGINAL_RE = new RegExp(String.raw`--${STAMP}--original(?:-[a-z0-9-]+)?\.md$`);

/** The name of such a copy: the chapter file's stem, the time and, for a file that was no plain UTF-8, a label. */
export const originalName = (stem: string, stamp: string, label = ''): string =>
  extendedName(stem, `--${stamp}--original${label && `-${label}`}.md`);
