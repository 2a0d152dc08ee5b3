import { cutText, stringOf } from '../book/values.ts';
import { bookOfHeading, isEstablished, PORTRAIT_STYLES, titleKey } from './entry.ts';
import type { EntrySection, HeaderValue, PortraitStyle } from './types.ts';

export type PortraitFormat = 'jpg' | 'png' | 'webp';

/** `<person>.<ext>`, or `<person>--<book>.<ext>` for how the person looks in one book. */
const PORTRAIT_RE = /^(.+?)(?:--(.*))?\.(png|jpe?g|webp)$/i;

export interface PortraitName {
  id: string;
  /** The slug of the book's title; null for the main portrait. */
  book: string | null;
  ext: string;
}

export function parsePortrait(name: string): PortraitName | null {
  const [, id, book, ext] = PORTRAIT_RE.exec(name) ?? [];
  return id && ext ? { id, book: book ?? null, ext: ext.toLowerCase() } : null;
}

export const portraitName = (id: string, book: string | null, ext = 'jpg'): string =>
  `${id}${book ? `--${book}` : ''}.${ext}`;

/** The header field by which a person has a style of their own. */
export const STYLE_KEY = 'portrait-style';

/** What each style asks of the artist. */
export const STYLE_TEXT: Record<string, string> = {
  cartoon:
    'A cartoon portrait: clean bold outlines, simple flat colours and friendly, slightly exaggerated features, like a modern animated film.',
  comic:
    'A comic-book portrait: confident inked lines, strong shadows, halftone shading and vivid colour, like the cover of a graphic novel.',
  painting:
    'A painted portrait in oils: visible brushwork, warm natural light and a dark, plain background, in the manner of a classical portrait painter.',
  'fantasy-scifi':
    'A portrait for a fantasy or science-fiction book cover: a detailed digital painting with dramatic rim light, rich colour and a cinematic feel.',
  formal:
    'A formal portrait: the person sits or stands upright and looks at the viewer, in soft even light against a plain backdrop, with the dignity of an official portrait.',
  realistic:
    'A photorealistic portrait, as if taken with a portrait lens: natural skin texture, soft daylight and a softly blurred background.',
};

/** Ends every portrait prompt. */
export const FRAMING =
  'Head and shoulders, one person only, facing the viewer, in portrait orientation (taller than wide). No text, lettering, captions, signatures, logos or borders.';

/** The style of one person's portraits. */
export interface PersonStyle extends PortraitStyle {
  /** The person's entry chose it, not the set. */
  own: boolean;
}

export function styleFor(
  setStyle: Partial<PortraitStyle> | undefined,
  header: ReadonlyMap<string, HeaderValue> = new Map(),
): PersonStyle {
  const value = header.get(STYLE_KEY);
  const chosen = stringOf(value).trim();
  if (chosen)
    return Object.hasOwn(STYLE_TEXT, chosen)
      ? { preset: chosen, custom: '', own: true }
      : { preset: 'custom', custom: chosen, own: true };
  const preset = setStyle?.preset || 'painting';
  const custom = preset === 'custom' ? (setStyle?.custom ?? '').trim() : '';
  return { preset: preset === 'custom' && !custom ? 'painting' : preset, custom, own: false };
}

/** What a style asks of the artist: the writer's own words, or the preset's. */
export const styleText = ({ preset, custom }: PortraitStyle): string =>
  preset === 'custom' ? custom : (Object.hasOwn(STYLE_TEXT, preset) && STYLE_TEXT[preset]) || STYLE_TEXT.painting!;

export const styleLabel = ({ preset }: PortraitStyle): string =>
  preset === 'custom' ? 'Your own style' : (PORTRAIT_STYLES.find(({ id }) => id === preset)?.label ?? preset);

const MAX_PART = 1500;

const cut = (text: string) => (text.length > MAX_PART ? `${cutText(text, MAX_PART).replace(/\s+\S*$/, '')}…` : text);

export interface PortraitPromptRequest {
  style: PortraitStyle;
  sections: EntrySection[];
  /** A book's title for how the person looks in it; empty for the main portrait. */
  book?: string;
  /** A picture of the person goes along. */
  reference?: boolean;
}

/** What an artist is told of a person; empty when the entry says nothing of their looks. */
export function portraitPrompt({ style, sections, book = '', reference = false }: PortraitPromptRequest): {
  prompt: string;
  source: 'likeness' | 'physical' | '';
} {
  const textOf = (isMeant: (heading: string) => boolean) => {
    const body = sections.find(({ heading }) => isMeant(heading))?.body.trim() ?? '';
    return isEstablished(body) ? body : '';
  };
  const likeness = textOf((heading) => heading === 'Portrait likeness');
  const looks = likeness || textOf((heading) => heading === 'Physical description');
  if (!looks) return { prompt: '', source: '' };
  const inBook = book && textOf((heading) => titleKey(bookOfHeading(heading) ?? '') === titleKey(book));
  const parts = [
    styleText(style),
    `The person: ${cut(looks)}`,
    inBook && `In this book (use only what changes how they look): ${cut(inBook)}`,
    reference &&
      'The attached picture is this same person: keep their face, colouring and build the same, changed only as described here.',
    FRAMING,
  ];
  return { prompt: parts.filter(Boolean).join('\n\n'), source: likeness ? 'likeness' : 'physical' };
}
