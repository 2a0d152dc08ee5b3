import { CAPTION_ALIGNMENTS, CAPTION_FONTS } from '../../shared/book/bookDetails/index.ts';
import { CAPTION_STYLES, captionFace, normalizeCaptionStyle } from '../../shared/book/captions.ts';
import { mergePdfOptions } from '../../shared/book/pdfOptions/index.ts';
import type { CaptionStyle } from '../../shared/book/types.ts';
import type { FontChoice } from '../../shared/pdf/types.ts';
import { Field, Select } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { NumberInput } from '../kit/NumberInput.tsx';
import { FontSelect } from '../pdf/FontSelect.tsx';
import { useBookFont } from '../pdf/useBookFont.ts';

interface CaptionStyleTabProps {
  value: CaptionStyle;
  onChange: (patch: Partial<CaptionStyle>) => void;
  /** The fonts that a book can be set in. */
  fonts: readonly FontChoice[];
  /** The book's PDF options as stored. */
  pdf: unknown;
}

/** The one look that all picture captions of the book have. */
export function CaptionStyleTab({ value, onChange, fonts, pdf }: CaptionStyleTabProps) {
  const caption = normalizeCaptionStyle(value);
  return (
    <div className="form-and-aside">
      <div className="form">
        <p className="wide muted">
          The standard look of picture captions in this book — used in the editor and in PDF, Word and OpenDocument
          exports. Each picture’s caption text is typed under the picture in the chapter.
        </p>
        <Field label="Caption font" wide>
          <FontSelect
            value={caption.font}
            fonts={fonts}
            others={CAPTION_FONTS}
            onChange={(font) => onChange({ font })}
          />
        </Field>
        <Field label="Size">
          <span className="with-unit">
            <NumberInput min={6} max={24} step={0.5} value={caption.size} onChange={(size) => onChange({ size })} />
            pt
          </span>
        </Field>
        <Field label="Style">
          <Select value={caption.style} options={CAPTION_STYLES} onChange={(style) => onChange({ style })} />
        </Field>
        <div className="field wide">
          <span>Alignment</span>
          <fieldset className="choice" aria-label="Alignment">
            {CAPTION_ALIGNMENTS.map(({ id, label }) => (
              <button
                key={id}
                type="button"
                aria-pressed={id === caption.align}
                onClick={() => onChange({ align: id })}
              >
                {label}
              </button>
            ))}
          </fieldset>
        </div>
      </div>
      <Sample caption={caption} pdf={pdf} />
    </div>
  );
}

/** Pixels on the screen for each point of the printed page, for samples to read. */
const PIXELS_PER_POINT = 1.45;

function Sample({ caption, pdf }: { caption: CaptionStyle; pdf: unknown }) {
  const { font, displayFont, fontSize } = mergePdfOptions(pdf);
  const captionFont = { body: font, display: displayFont || font }[caption.font] ?? caption.font;
  const face = captionFace(caption.style);
  const bodyFamily = useBookFont(font);
  const captionFamily = useBookFont(captionFont);
  return (
    <figure className="caption-sample printed-page" style={{ fontFamily: bodyFamily }}>
      <div className="picture">
        <Icon name="image" size={32} strokeWidth={1} />
      </div>
      <figcaption
        style={{
          fontFamily: captionFamily,
          fontSize: caption.size * PIXELS_PER_POINT,
          fontStyle: face.includes('I') ? 'italic' : 'normal',
          fontWeight: face.includes('B') ? 700 : 400,
          fontVariantCaps: caption.style === 'smallcaps' ? 'small-caps' : 'normal',
          textAlign: caption.align,
        }}
      >
        The weir in the first week of the frost.
      </figcaption>
      <p style={{ fontSize: fontSize * PIXELS_PER_POINT }}>
        By morning the river had gone quiet, and she walked out as far as the gauge to read what it said.
      </p>
    </figure>
  );
}
