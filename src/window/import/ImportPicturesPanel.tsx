import type { ImportPictureView } from '../../shared/import/types.ts';
import { countOf } from '../app/format.ts';
import { Check } from '../kit/Check.tsx';
import { addedText, type PictureMode, type Reviewing, skippedPictures, storable } from './reviewing.ts';
import type { ShownReview } from './useImportReview.ts';

interface PanelProps {
  reviewing: Reviewing;
  review: ShownReview;
}

const MODES: { id: PictureMode; label: string }[] = [
  { id: 'all', label: 'Import all pictures' },
  { id: 'choose', label: 'Preview and choose' },
  { id: 'none', label: 'No pictures' },
];

/** Which pictures of the manuscript go into the book. */
export function ImportPicturesPanel({ reviewing, review }: PanelProps) {
  const { analysis, rows, pictureMode, italicCaptions } = review;
  const { images } = analysis!;
  const supported = storable(images).length;
  const italic = images.filter((picture) => picture.italicCaption).length;
  return (
    <section className="import-option">
      <h3>
        {countOf(images.length, 'picture')} found <span className="caption">{foundText(images, italicCaptions)}</span>
      </h3>
      <div className="stack">
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend to be seen */}
        <div className="choice small" role="group" aria-label="Pictures">
          {MODES.map(({ id, label }) => (
            <button
              key={id}
              type="button"
              aria-pressed={pictureMode === id}
              disabled={id !== 'none' && !supported}
              onClick={() => reviewing.choose({ pictureMode: id })}
            >
              {label}
            </button>
          ))}
        </div>
        {pictureMode !== 'none' && italic > 0 && (
          <Check checked={italicCaptions} onChange={(checked) => reviewing.choose({ italicCaptions: checked })}>
            Use the italic paragraph under{' '}
            {italic === 1 ? 'a picture as its caption' : `${italic} pictures as their captions`}{' '}
            <i className="muted">(otherwise it stays in the text)</i>
          </Check>
        )}
        {pictureMode !== 'none' && <SkippedPictures reviewing={reviewing} review={review} />}
        {pictureMode === 'all' && <p className="small muted">{addedText(rows, images)}</p>}
        {pictureMode === 'none' && (
          <p className="small muted">
            The text is imported without pictures. Captions that belong to pictures are left out too.
          </p>
        )}
        {pictureMode === 'choose' && <PictureCards reviewing={reviewing} review={review} />}
      </div>
    </section>
  );
}

const captionOf = ({ caption, italicCaption }: ImportPictureView, italicCaptions: boolean): string =>
  italicCaption && !italicCaptions ? '' : caption;

function foundText(images: readonly ImportPictureView[], italicCaptions: boolean): string {
  const captions = images.filter((picture) => captionOf(picture, italicCaptions)).length;
  const others = images.filter(({ supported }) => !supported);
  const formats = [...new Set(others.map(({ format }) => format))].join(', ');
  return [
    captions && `· ${captions} with ${captions === 1 ? 'caption' : 'captions'}`,
    others.length && `· ${others.length} in a format that can’t be imported (${formats})`,
  ]
    .filter(Boolean)
    .join(' ');
}

function SkippedPictures({ reviewing, review: { analysis, rows } }: PanelProps) {
  const pictures = skippedPictures(rows, analysis!.images);
  if (!pictures.length) return null;
  const places = new Set(pictures.map(({ sectionId }) => sectionId));
  const positions = rows.flatMap(({ id }, at) => (places.has(id) ? `row ${at + 1}` : []));
  const isOne = positions.length === 1;
  return (
    <p className="warn">
      {countOf(pictures.length, 'picture')} {pictures.length === 1 ? 'is' : 'are'} in {isOne ? 'a section' : 'sections'}{' '}
      set to “Skip” ({positions.join(', ')}) and won’t be imported.{' '}
      <button type="button" className="link" onClick={reviewing.importPictureSections}>
        Import {isOne ? 'it' : 'them'} as front matter
      </button>
    </p>
  );
}

function PictureCards({ reviewing, review }: PanelProps) {
  const { analysis, chosen } = review;
  const supported = storable(analysis!.images);
  const tick = (ids: Iterable<string>) => reviewing.choose({ chosen: new Set(ids) });
  return (
    <>
      <p className="small">
        <span className="muted">
          {chosen.size} of {supported.length} selected
        </span>{' '}
        ·{' '}
        <button type="button" className="link" onClick={() => tick(supported.map(({ id }) => id))}>
          Select all
        </button>{' '}
        ·{' '}
        <button type="button" className="link" onClick={() => tick([])}>
          Select none
        </button>
      </p>
      <div className="picture-cards">
        {analysis!.images.map((picture) => (
          <PictureCard
            key={picture.id}
            picture={picture}
            review={review}
            onTick={(isTicked) =>
              tick(isTicked ? [...chosen, picture.id] : [...chosen].filter((id) => id !== picture.id))
            }
          />
        ))}
      </div>
    </>
  );
}

interface PictureCardProps {
  picture: ImportPictureView;
  review: ShownReview;
  onTick: (isTicked: boolean) => void;
}

function PictureCard({ picture, review, onTick }: PictureCardProps) {
  const { id, name, format, supported, thumb, width, height } = picture;
  const size = width && height ? `${width} × ${height} px` : '';
  return (
    <label className="picture-card" title={supported ? name : `${format} pictures can’t be imported`}>
      <input
        type="checkbox"
        checked={review.chosen.has(id)}
        disabled={!supported}
        onChange={({ target }) => onTick(target.checked)}
      />
      {thumb ? <img src={thumb} alt="" /> : <span>{format}</span>}
      <span className="small">
        {captionOf(picture, review.italicCaptions) || 'No caption'}
        <small className="caption">{[placeOf(picture, review), size].filter(Boolean).join(' · ')}</small>
      </span>
    </label>
  );
}

function placeOf({ sectionId }: ImportPictureView, { rows, labels }: ShownReview): string {
  const at = rows.findIndex(({ id }) => id === sectionId);
  const row = rows[at];
  if (!row) return '';
  if (row.kind === 'skip') return 'In a skipped section';
  return `${row.kind === 'merge' ? 'Merged section' : labels[at]}${row.title && `: ${row.title}`}`;
}
