import type { CaptionStyle } from '../../shared/book/types.ts';

const CAPTION_SIZE = 9.5;
const BODY_SIZE = 11.5;

/** Sets captions on the page as the print PDF will, in relation to the text around them. */
export function captionStyleVars(
  caption: Partial<CaptionStyle> | undefined,
  bodySize: number = BODY_SIZE,
): Record<`--cap-${string}`, string> {
  if (!caption) return {};
  const { size = CAPTION_SIZE, style, align = 'center' } = caption;
  return {
    '--cap-size': `${size / (bodySize || BODY_SIZE)}em`,
    '--cap-style': style === 'italic' || style === 'boldItalic' ? 'italic' : 'normal',
    '--cap-weight': style === 'bold' || style === 'boldItalic' ? '700' : '400',
    '--cap-variant': style === 'smallcaps' ? 'small-caps' : 'normal',
    '--cap-align': align,
  };
}
