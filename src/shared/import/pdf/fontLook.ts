import type { PdfTextPages } from '../types.ts';

type Font = PdfTextPages['fonts'][string];

// What is short enough to stand inside other names heeds case: Outfit, Merit, Digital and Academica are upright fonts.
const ITALIC = /italic|oblique|[-,]it\b/i;
const ITALIC_SHORT = /[a-z]It$|Ital|[-,]ital/;
const BOLD = /bold|black|heavy|[-,]bd\b/i;
const BOLD_SHORT = /Demi|DEMI|[-,]demi/;

/** Whether a font is italic or bold, which few PDFs say other than by its name. */
export function fontLook(font: Font | undefined): { i: boolean; b: boolean } {
  if (!font) return { i: false, b: false };
  const name = font.name.replace(/^[A-Z]{6}\+/, '');
  return {
    i: font.italic || ITALIC.test(name) || ITALIC_SHORT.test(name),
    b: font.bold || font.black || BOLD.test(name) || BOLD_SHORT.test(name),
  };
}
