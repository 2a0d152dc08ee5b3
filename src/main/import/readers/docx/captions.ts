import { oneLine } from '../../../../shared/book/values.ts';
import type { ImportParagraph } from '../../../../shared/import/paragraphs.ts';
import { canBeCaption, offerCaption } from '../pictureCaptions.ts';

/** Gives pictures the caption paragraphs beside them, and offers them the italic paragraphs below them. */
export function withCaptions(paragraphs: readonly ImportParagraph[]): ImportParagraph[] {
  const used = new Set<ImportParagraph>();
  const isFree = (para: ImportParagraph | undefined): para is ImportParagraph =>
    para?.isCaption === true && !used.has(para);
  for (const [at, { figure }] of paragraphs.entries()) {
    if (!figure) continue;
    const [above, below] = [paragraphs[at - 1], paragraphs[at + 1]];
    const isOfOther = Boolean(paragraphs[at - 2]?.figure);
    const caption = isFree(below) ? below : isFree(above) && !isOfOther ? above : undefined;
    if (!caption) continue;
    figure.caption = oneLine(caption.text);
    used.add(caption);
  }
  for (const [at, picture] of paragraphs.entries()) {
    const below = paragraphs[at + 1];
    if (!picture.figure || picture.figure.caption || !below || used.has(below) || below.isCaption) continue;
    if (below.italic && canBeCaption(below)) offerCaption(picture, below);
  }
  return paragraphs.filter((para) => !used.has(para));
}
