import { useEffect, useState } from 'react';
import { PICTURE_BORDER } from '../../../shared/book/pdfOptions/index.ts';
import type { PdfOptions, PdfPictureOptions } from '../../../shared/book/types.ts';
import { clamp } from '../../../shared/book/values.ts';
import { Check } from '../../kit/Check.tsx';

interface PictureBorderProps {
  P: PdfPictureOptions;
  setP: (changes: Partial<PdfPictureOptions>) => void;
  output: PdfOptions['output'];
}

/** How a colour comes out where the PDF's type prints in inks. */
const INK_NOTES: Partial<Record<PdfOptions['output'], string>> = {
  x1a: 'PDF/X-1a prints in black ink only, so this color comes out as a shade of gray.',
  x3: 'PDF/X-3 prints the border in printing inks, so its color may differ a little from the screen.',
};

/** The line around each picture. */
export function PictureBorderSettings({ P, setP, output }: PictureBorderProps) {
  const { border } = P;
  const put = (changes: Partial<typeof border>) => setP({ border: { ...border, ...changes } });
  const [typed, setTyped] = useState(String(border.width));
  useEffect(() => setTyped(String(border.width)), [border.width]);

  const type = (text: string) => {
    setTyped(text);
    const width = Number(text);
    if (text && width >= PICTURE_BORDER.min && width <= PICTURE_BORDER.max) put({ width });
  };
  const leave = () => {
    const width = typed && Number.isFinite(Number(typed)) ? Number(typed) : PICTURE_BORDER.width;
    const kept = clamp(width, PICTURE_BORDER.min, PICTURE_BORDER.max);
    setTyped(String(kept));
    if (kept !== border.width) put({ width: kept });
  };

  const note = border.on && border.color.toLowerCase() !== PICTURE_BORDER.color && INK_NOTES[output];
  return (
    <>
      <div className="row picture-border">
        <Check checked={border.on} onChange={(on) => put({ on })}>
          Border around each picture
        </Check>
        <span className="with-unit">
          <input
            className="input"
            type="number"
            aria-label="Border width in px"
            {...{ min: PICTURE_BORDER.min, max: PICTURE_BORDER.max, step: PICTURE_BORDER.step }}
            disabled={!border.on}
            value={typed}
            onChange={({ target }) => type(target.value)}
            onBlur={leave}
          />
          px
        </span>
        <input
          className="input"
          type="color"
          aria-label="Border color"
          disabled={!border.on}
          value={border.color}
          onChange={({ target }) => put({ color: target.value })}
        />
      </div>
      {note && <p className="caption">{note}</p>}
    </>
  );
}
