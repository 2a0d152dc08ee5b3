import { captionKey, IMPORT_IMAGE_PREFIX } from '../../../shared/import/pictures.ts';

const PICTURE_LINE = new RegExp(
  String.raw`^!\[((?:[^\]\\\n]|\\.)*)\]\(${IMPORT_IMAGE_PREFIX}([\w-]+)(?:\s+"[^"]*")?\)[^\S\n]*$`,
  'gm',
);

/** Finds the text of a caption by the picture's line. */
export const textByCaption =
  (captions: ReadonlyMap<string, string>) =>
  (id: string, caption: string): string | undefined =>
    captions.get(captionKey(id, caption.replace(/\\(.)/g, '$1')));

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
