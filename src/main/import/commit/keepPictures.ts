import { IMPORT_IMAGE_PREFIX } from '../../../shared/import/pictures.ts';

const PICTURE_LINE = new RegExp(
  String.raw`^!\[((?:[^\]\\]|\\.)*)\]\(${IMPORT_IMAGE_PREFIX}([\w-]+)(?:\s+"[^"]*")?\)[^\S\n]*$`,
  'gm',
);

/** Section text without the other imported pictures. Where one had a paragraph as its caption, that comes back. */
export const keepPictures = (md: string, keep: ReadonlySet<string>, captions: ReadonlyMap<string, string>): string =>
  md
    .replace(PICTURE_LINE, (line, caption: string, id: string) => {
      if (keep.has(id)) return line;
      return caption ? (captions.get(id) ?? '') : '';
    })
    .replace(/\n{3,}/g, '\n\n')
    .trim();
