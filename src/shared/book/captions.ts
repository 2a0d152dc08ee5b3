import type { CaptionStyle } from './types.ts';
import { clamp, copyRecord, isRecord, numberOr, setText } from './values.ts';

export const CAPTION_DEFAULT: Readonly<CaptionStyle> = { font: 'body', size: 9.5, style: 'italic', align: 'center' };

/** The styles of captions, with the face that a PDF sets them in. */
export const CAPTION_STYLES = [
  { id: 'italic', label: 'Italic', face: 'I' },
  { id: 'regular', label: 'Regular', face: 'R' },
  { id: 'bold', label: 'Bold', face: 'B' },
  { id: 'boldItalic', label: 'Bold italic', face: 'BI' },
  { id: 'smallcaps', label: 'Small capitals', face: 'R' },
] as const satisfies { id: CaptionStyle['style']; label: string; face: string }[];

/** The PDF face of a caption style: "I", "B", "BI", or "R" for every other one. */
export const captionFace = (style: unknown): 'I' | 'R' | 'B' | 'BI' =>
  CAPTION_STYLES.find(({ id }) => id === style)?.face ?? 'R';

/** A book's caption style from any stored value: complete and in range, with the keys of other programs. */
export function normalizeCaptionStyle(value: unknown): CaptionStyle {
  const stored = isRecord(value) ? copyRecord(value) : {};
  return {
    ...CAPTION_DEFAULT,
    ...stored,
    font: setText(stored.font, CAPTION_DEFAULT.font),
    size: clamp(numberOr(stored.size, 0) || CAPTION_DEFAULT.size, 6, 24),
    style: CAPTION_STYLES.find(({ id }) => id === stored.style)?.id ?? CAPTION_DEFAULT.style,
    align: stored.align === 'left' || stored.align === 'right' ? stored.align : CAPTION_DEFAULT.align,
  };
}
