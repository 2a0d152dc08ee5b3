import { oneLine } from '../../../shared/book/values.ts';
import { type ImportParagraph, isAll } from '../../../shared/import/paragraphs.ts';

/** Longer italic paragraphs are text. */
const MAX_CAPTION = 600;

const flat = (text: string): string => oneLine(text.replace(/[*_]/g, ' ')).toLowerCase();

/** Whether an italic paragraph can be the caption of the picture above it. */
export const canBeCaption = ({ text, level, figure, prefix }: ImportParagraph): boolean =>
  !figure && level === null && !prefix && text.trim().length <= MAX_CAPTION;

/** Offers a paragraph to the picture above it as its caption. Whether it becomes one is the writer's choice. */
export function offerCaption(picture: ImportParagraph, below: ImportParagraph): void {
  const figure = picture.figure!;
  figure.italicCaption = oneLine(below.text);
  below.captionFor = figure.imageId;
}

/**
 * Offers the italic paragraphs right under pictures as their captions. One that only says a picture's caption again is
 * left out.
 */
export function italicCaptionsOf(paragraphs: readonly ImportParagraph[]): ImportParagraph[] {
  const kept: ImportParagraph[] = [];
  for (const para of paragraphs) {
    const above = kept.at(-1);
    const caption = above?.figure?.caption;
    const isCandidate = above?.figure && canBeCaption(para) && isAll(para.runs, 'i');
    if (isCandidate && caption && flat(caption) === flat(para.text)) continue;
    if (isCandidate && !caption) offerCaption(above, para);
    kept.push(para);
  }
  return kept;
}
