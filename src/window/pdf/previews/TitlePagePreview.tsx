import type { CSSProperties } from 'react';
import { DEFAULT_PDF, trimInches } from '../../../shared/book/pdfOptions/index.ts';
import type { PdfOptions, TitleCase } from '../../../shared/book/types.ts';
import { numberOr, positiveOr, textOf } from '../../../shared/book/values.ts';
import { BANNER_TEXT } from '../../../shared/brand.ts';
import { AppLogo } from '../../kit/AppLogo.tsx';
import type { PreviewBook } from '../options.ts';
import { useBookFont } from '../useBookFont.ts';

interface TitlePagePreviewProps {
  o: PdfOptions;
  book: PreviewBook;
  kind?: 'title' | 'half';
  /** The export's banner stands on the title page. */
  banner?: boolean;
  /** The book is printed without this page. */
  isOff?: boolean;
}

/** How letters are set; `spacing` is what they have of their own, in ems. */
const lettersOf = (letters: TitleCase, spacing = 0): CSSProperties => ({
  textTransform: letters === 'asis' ? 'none' : 'uppercase',
  letterSpacing: `${spacing + (letters === 'smallcaps' ? 0.15 : 0)}em`,
});
const em = (factor: unknown, fallback: number) => `${positiveOr(factor, fallback)}em`;

/** The title page or the half title as it will print, in small. */
export function TitlePagePreview({ o, book, kind = 'title', banner = false, isOff = false }: TitlePagePreviewProps) {
  const display = useBookFont(o.displayFont || o.font);
  const body = useBookFont(o.font);
  const { w, h } = trimInches(o);
  const size = positiveOr(o.fontSize, DEFAULT_PDF.fontSize) / 72 / w;
  const letters: CSSProperties = { fontFamily: display, fontSize: `${size * 100}cqw` };
  return (
    <figure className={isOff ? 'off' : undefined}>
      <div className="mock" style={{ aspectRatio: `${w} / ${h}` }}>
        <div className="title-mock" style={letters}>
          {kind === 'half' ? (
            <HalfTitle o={o} book={book} />
          ) : (
            <Title o={o} book={book} banner={banner} bannerFont={body} />
          )}
        </div>
      </div>
      <figcaption>{kind === 'half' ? 'Half title page' : 'Title page'}</figcaption>
    </figure>
  );
}

function HalfTitle({ o: { halfTitleOpts }, book }: Pick<TitlePagePreviewProps, 'o' | 'book'>) {
  const { position, titleCase, titleScale, showSubtitle } = halfTitleOpts;
  return (
    <div style={{ top: position === 'center' ? '42%' : '26%' }}>
      <p style={{ ...lettersOf(titleCase), fontSize: em(titleScale, 1.7) }}>{book.title || 'Book Title'}</p>
      {showSubtitle && book.subtitle && <p className="subtitle">{book.subtitle}</p>}
    </div>
  );
}

const TOPS = { classic: '22%', top: '6%', centered: '30%' };

function Title({ o, book, banner, bannerFont }: TitlePagePreviewProps & { bannerFont: string }) {
  const t = o.titleOpts;
  const { w, h } = trimInches(o);
  const seriesLine = textOf(t.seriesLine).trim();
  const publisher = t.showPublisher ? textOf(t.publisherText).trim() || book.publisher : '';
  const isClassic = t.layout === 'classic';
  const author = t.showAuthor && (
    <p
      className="author"
      style={t.authorCase === 'upper' ? { textTransform: 'uppercase', letterSpacing: '.09em' } : undefined}
    >
      {textOf(t.authorText).trim() || book.authorLine || 'Author'}
    </p>
  );
  return (
    <>
      <div style={{ top: TOPS[t.layout] ?? TOPS.centered }}>
        <div style={isClassic ? { minHeight: `${(35 * h) / w}cqw`, paddingBottom: '1em' } : undefined}>
          <p
            style={{
              ...lettersOf(t.titleCase, (numberOr(t.titleTracking, 0) / 10) * (1 / positiveOr(t.titleScale, 2.7))),
              fontSize: em(t.titleScale, 2.7),
              lineHeight: 1.15,
            }}
          >
            {book.title || 'Book Title'}
          </p>
          {t.showSubtitle && book.subtitle && <p className="subtitle">{book.subtitle}</p>}
          {seriesLine && <p className="series-line">{seriesLine}</p>}
          {t.ornament === 'rule' && <hr />}
          {t.ornament === 'dinkus' && <p className="dinkus">⁂</p>}
        </div>
        {author}
      </div>
      {banner && (
        <div className="built-with" style={{ bottom: publisher ? '14%' : '9%', fontFamily: bannerFont }}>
          <AppLogo size={9} />
          {BANNER_TEXT}
        </div>
      )}
      {publisher && <div style={{ bottom: '9%' }}>{publisher}</div>}
    </>
  );
}
