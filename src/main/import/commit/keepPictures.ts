import { IMPORT_IMAGE_PREFIX } from '../../../shared/import/pictures.ts';

const PICTURE_LINE = new RegExp(
  String.raw`^!\[((?:[^\]\\]|\\.)*)\]\(${IMPORT_IMAGE_PREFIX}([\w-]+)(?:\s+"[^"]*")?\)[^\S\n]*$`,
  'gm',
);

/**
 * Section text without the other imported pictures. `textFor` gives what comes in the place of one that has a caption, by
 * its id and its caption as Markdown: the caption may have been a paragraph of the manuscript.
 */
export const keepPictures = (
  md: string,
  keep: ReadonlySet<string>,
  textFor: (id: string, caption: string) => string | undefined,
): string =>
  md
    .replace(PICTURE_LINE, (line, caption: string, id: string) => {
      if (keep.has(id)) return line;
      return (caption && textFor(id, caption)) ?? '';
    })
    .replace(/\n{3,}/g, '\n\n')
    .trim();
