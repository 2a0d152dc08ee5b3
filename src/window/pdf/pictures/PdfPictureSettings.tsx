import { useEffect, useState, useSyncExternalStore } from 'react';
import { pictureTitle } from '../../../shared/book/images/index.ts';
import {
  belowPrintPpi,
  PICTURE_RANGE,
  pictureMode,
  pictureSettings,
  reducesPictures,
  upscalesPictures,
} from '../../../shared/book/pdfOptions/index.ts';
import type { PdfOptions, PdfPictureOptions, PictureResolution } from '../../../shared/book/types.ts';
import { numberOr } from '../../../shared/book/values.ts';
import { ipcInvoke } from '../../app/request.ts';
import { bookImageUrl } from '../../editor/pictures/pictureFiles.ts';
import { Check } from '../../kit/Check.tsx';
import { RangeField } from '../../kit/RangeField.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { adjustPicture, BookPictures, type FoundPicture } from './bookPictures.ts';
import { PictureBorderSettings } from './PictureBorderSettings.tsx';
import { ppiRangeText, type Said, sayOfAll, sayOfOne } from './resolutionTexts.ts';

interface PdfPictureSettingsProps {
  o: PdfOptions;
  onChange: (options: PdfOptions) => void;
  bookId: string;
}

const MOCK_HEIGHT = 144;

/** How the book's pictures print: in colour or grey, how sharp, with which tones. */
export function PdfPictureSettings({ o, onChange, bookId }: PdfPictureSettingsProps) {
  const [book] = useState(() => new BookPictures(bookId, o, ipcInvoke));
  const { pictures, selected, preview, resolutions } = useSyncExternalStore(book.subscribe, book.getView);
  useEffect(() => {
    void book.load();
    return () => book.leave();
  }, [book]);
  useEffect(() => book.follow(o), [book, o]);

  if (!pictures) return <Spinner />;
  if (!pictures.length) return <p className="muted">This book has no pictures.</p>;
  const picture = pictures.find(({ src }) => src === selected);
  const isGray = pictureMode(o) === 'gray';
  return (
    <>
      <WholeBook o={o} setP={(changes) => onChange({ ...o, pictures: { ...o.pictures, ...changes } })}>
        {resolutions}
      </WholeBook>
      <div className="book-pictures" role="listbox" aria-label="Pictures in this book">
        {pictures.map((each) => (
          <PictureButton
            key={each.src}
            picture={each}
            bookId={bookId}
            resolution={resolutions?.find(({ src }) => src === each.src)}
            isSelected={each.src === selected}
            hasOwn={isGray && each.src in o.pictures.each}
            onSelect={() => book.select(each.src)}
          />
        ))}
      </div>
      {picture && (
        <OnePicture
          {...{ o, onChange, picture, resolutions, isGray }}
          preview={preview?.src === picture.src ? preview : undefined}
        />
      )}
    </>
  );
}

const tone = (value: number) => (value > 0 ? `+${value}` : String(value).replace('-', '−'));

interface PictureSliderProps {
  label: string;
  value: number;
  onChange: (value: number) => void;
  disabled?: boolean;
}

const PictureSlider = (slider: PictureSliderProps) => (
  <RangeField min={-PICTURE_RANGE} max={PICTURE_RANGE} step={1} format={tone} {...slider} />
);

const Sentences = ({ said }: { said: readonly Said[] }) => (
  <div className="said wide">
    {said.map(({ text, isWarning }) => (
      <p key={text} className={isWarning ? 'warn' : undefined}>
        {text}
      </p>
    ))}
  </div>
);

interface WholeBookProps {
  o: PdfOptions;
  setP: (changes: Partial<PdfPictureOptions>) => void;
  /** How sharp the pictures print; none while that is worked out. */
  children: readonly PictureResolution[] | undefined;
}

function WholeBook({ o, setP, children: resolutions }: WholeBookProps) {
  const P = o.pictures;
  const isGray = pictureMode(o) === 'gray';
  const [reduce, upscale] = [reducesPictures(o), upscalesPictures(o)];
  return (
    <div className="form">
      <div className="wide">
        <fieldset className="choice" aria-label="Pictures">
          <button
            type="button"
            aria-pressed={!isGray}
            disabled={o.output === 'x1a'}
            onClick={() => setP({ mode: 'color' })}
          >
            As they are
          </button>
          <button type="button" aria-pressed={isGray} onClick={() => setP({ mode: 'gray' })}>
            Black & white for print
          </button>
        </fieldset>
        {o.output === 'x1a' && (
          <p className="caption">PDF/X-1a prints pictures in black and white. For color pictures, choose PDF/X-3.</p>
        )}
      </div>
      <div className="stack wide">
        <Check checked={reduce} onChange={(isOn) => setP({ reduce: isOn })}>
          Reduce pictures to 300 ppi where they are sharper (recommended)
        </Check>
        <Check checked={upscale} onChange={(isOn) => setP({ upscale: isOn })}>
          Scale up pictures below 300 ppi to 300 ppi
        </Check>
        {upscale && (
          <p className="warn small">
            Scaling up does not improve a picture’s resolution: it adds no detail, so the pictures stay as soft as they
            are and may be too blurry for publication. It only gets the PDF past print services’ automatic resolution
            checks. Look at the pictures in the PDF preview before you send the file.
          </p>
        )}
      </div>
      <Sentences
        said={
          resolutions
            ? sayOfAll(resolutions, { reduce, upscale })
            : [{ text: 'Checking each picture’s resolution where it prints…' }]
        }
      />
      <div className="stack wide">
        <PictureBorderSettings P={P} setP={setP} output={o.output} />
        {isGray && (
          <Check checked={P.auto !== false} onChange={(auto) => setP({ auto })}>
            Automatic levels and print correction (recommended)
            <small className="caption">
              Gently widens each picture’s range of tones, lightens the midtones a little and keeps detail in the
              darkest shadows, because printing darkens them.
            </small>
          </Check>
        )}
      </div>
      {isGray && (
        <>
          <PictureSlider
            label="Brightness"
            value={numberOr(P.brightness, 0)}
            onChange={(brightness) => setP({ brightness })}
          />
          <PictureSlider label="Contrast" value={numberOr(P.contrast, 0)} onChange={(contrast) => setP({ contrast })} />
        </>
      )}
    </div>
  );
}

interface PictureButtonProps {
  picture: FoundPicture;
  bookId: string;
  resolution: PictureResolution | undefined;
  isSelected: boolean;
  /** It has settings of its own. */
  hasOwn: boolean;
  onSelect: () => void;
}

function PictureButton({ picture, bookId, resolution, isSelected, hasOwn, onSelect }: PictureButtonProps) {
  const isSoft = !!resolution && belowPrintPpi(resolution);
  const sharpness = resolution && `prints at ${ppiRangeText(resolution)}${isSoft ? ', below 300 ppi' : ''}`;
  const title = [pictureTitle(picture), picture.chapter, sharpness].filter(Boolean).join(' · ');
  return (
    <button
      type="button"
      role="option"
      aria-selected={isSelected}
      className={[isSoft && 'soft', hasOwn && 'own'].filter(Boolean).join(' ')}
      title={title}
      onClick={onSelect}
    >
      <img src={bookImageUrl(bookId, picture.src, { height: MOCK_HEIGHT })} alt={title} loading="lazy" />
    </button>
  );
}

interface OnePictureProps extends Omit<PdfPictureSettingsProps, 'bookId'> {
  picture: FoundPicture;
  resolutions: readonly PictureResolution[] | undefined;
  isGray: boolean;
  preview: { before: string; after: string } | undefined;
}

function OnePicture({ o, onChange, picture, resolutions, isGray, preview }: OnePictureProps) {
  const { src, chapter } = picture;
  const resolution = resolutions?.find((each) => each.src === src);
  const { text, isWarning } = resolution
    ? sayOfOne(resolution, { reduce: reducesPictures(o), upscale: upscalesPictures(o) })
    : { text: resolutions ? 'Not printed in this PDF.' : 'Checking its resolution…', isWarning: false };
  const sharpness = <p className={isWarning ? 'caption warn' : 'caption'}>{text}</p>;
  if (!isGray)
    return (
      <div>
        <p>
          {pictureTitle(picture)}
          {chapter && ` (${chapter})`}
        </p>
        {sharpness}
      </div>
    );

  const own = o.pictures.each[src] ?? {};
  const adjust = (changes: typeof own) => onChange(adjustPicture(o, src, changes));
  return (
    <div className="form-and-aside one-picture">
      <div className="form">
        <div className="wide">
          <p>This picture{chapter && ` (${chapter})`}: adjustments added to the ones above</p>
          {sharpness}
        </div>
        <PictureSlider
          label="Brightness"
          value={own.brightness ?? 0}
          onChange={(brightness) => adjust({ brightness })}
        />
        <PictureSlider label="Contrast" value={own.contrast ?? 0} onChange={(contrast) => adjust({ contrast })} />
        <Check className="wide" checked={pictureSettings(o, src).auto} onChange={(auto) => adjust({ auto })}>
          Automatic correction for this picture
        </Check>
        {src in o.pictures.each && (
          <button
            type="button"
            className="link wide"
            onClick={() =>
              onChange(adjustPicture(o, src, { brightness: 0, contrast: 0, auto: o.pictures.auto !== false }))
            }
          >
            Use the book’s settings for this picture
          </button>
        )}
      </div>
      <div className="mocks picture-pair">
        {(['before', 'after'] as const).map((which) => (
          <figure key={which}>
            {preview ? <img src={preview[which]} alt="" /> : <Spinner />}
            <figcaption>{which === 'before' ? 'Before' : 'For print'}</figcaption>
          </figure>
        ))}
      </div>
    </div>
  );
}
