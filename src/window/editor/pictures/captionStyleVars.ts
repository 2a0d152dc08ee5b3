import { CAPTION_DEFAULT, captionFace } from '../../../shared/book/captions.ts';
import { DEFAULT_PDF } from '../../../shared/book/pdfOptions/index.ts';
import type { CaptionStyle } from '../../../shared/book/types.ts';

/** Sets captions on the page as the print PDF will, in relation to the text around them. */
export function captionStyleVars(
  caption: Partial<CaptionStyle> | undefined,
  bodySize: number = DEFAULT_PDF.fontSize,
): Record<`--cap-${string}`, string> {
  if (!caption) return {};
  const { size = CAPTION_DEFAULT.size, style, align = CAPTION_DEFAULT.align } = caption;
  const face = captionFace(style);
  return {
    '--cap-size': `${size / (bodySize || DEFAULT_PDF.fontSize)}em`,
    '--cap-style': face.includes('I') ? 'italic' : 'normal',
    '--cap-weight': face.includes('B') ? '700' : '400',
    '--cap-variant': style === 'smallcaps' ? 'small-caps' : 'normal',
    '--cap-align': align,
  };
}
