import type { CSSProperties, ReactNode } from 'react';
import type { PdfOptions } from '../../../shared/book/types.ts';
import { draftDate } from '../../../shared/pdf/draftDate.ts';
import type { MarginText } from '../../../shared/pdf/furniture.ts';
import { optionsInEffect } from '../../../shared/pdf/optionsInEffect.ts';
import type { PreviewBook } from '../options.ts';
import { useBookFont } from '../useBookFont.ts';
import {
  describeMock,
  draftText,
  type Highlight,
  isRectoKind,
  type MockGeometry,
  type MockRequest,
  mockFurniture,
  mockGeometry,
  SAMPLE_CHAPTER,
} from './mockPage.ts';

interface PageMockProps extends MockRequest {
  /** The options in effect. */
  o: PdfOptions;
  book: PreviewBook;
  family: string;
  highlight?: Highlight | undefined;
}

const percent = (part: number) => `${Math.round(part * 10_000) / 100}%`;

/** A small printed page that shows what the settings do. Its measures are parts of the page, so it can have any size. */
function PageMock({ o, book, kind, n, label, family, highlight }: PageMockProps) {
  const place = mockGeometry(o, isRectoKind(kind));
  const furniture = mockFurniture(o, book, { kind, n });
  const style = {
    fontFamily: family,
    aspectRatio: `1 / ${place.proportion}`,
    '--left': percent(place.left),
    '--right': percent(place.right),
    '--size': `${place.size * 100}cqw`,
    '--pitch': `${place.pitch * 100}cqw`,
  } as CSSProperties;
  const inMargin = (text: MarginText | undefined, name: 'folio' | 'head', shown: Highlight) =>
    text && (
      <span
        className={`${name} ${highlight === shown ? 'shown' : ''} ${o.running.style}`}
        style={{ top: percent(place.baseline(text.edge)), textAlign: text.side === 'centre' ? 'center' : text.side }}
      >
        {text.text}
      </span>
    );
  return (
    <figure>
      <div className="mock" style={style}>
        <MockBody o={o} book={book} kind={kind} place={place} />
        {inMargin(furniture.head, 'head', 'running')}
        {inMargin(furniture.number, 'folio', 'folio')}
        <DraftMark o={o} place={place} isShown={highlight === 'draft'} />
      </div>
      <figcaption>
        {label}
        {highlight && <span>{describeMock(o, { kind }, furniture, highlight)}</span>}
      </figcaption>
    </figure>
  );
}

interface MockBodyProps extends Pick<PageMockProps, 'o' | 'book' | 'kind'> {
  place: MockGeometry;
}

function MockBody({ o, book, kind, place }: MockBodyProps) {
  const lines = (top: number) => <i className="lines" style={{ top: percent(top), bottom: percent(place.bottom) }} />;
  const at = (top: number, text: ReactNode, className?: string) => (
    <span className={className} style={{ top: percent(top) }}>
      {text}
    </span>
  );
  const lineHeight = place.pitch / place.proportion;
  switch (kind) {
    case 'title': {
      const textHeight = 1 - place.top - place.bottom;
      const down = (part: number) => place.top + part * textHeight;
      return (
        <>
          {at(
            down(0.22),
            <>
              <b className="title" style={{ minHeight: `${33 * textHeight * place.proportion}cqw` }}>
                {book.title || 'Book Title'}
              </b>
              {(book.authorLine || 'Author').toLocaleUpperCase()}
            </>,
          )}
          {o.draft.marks &&
            at(
              down(0.78),
              <>
                DRAFT
                <br />
                {draftDate(book.language)}
              </>,
              'draft-date',
            )}
        </>
      );
    }
    case 'opener':
      return (
        <>
          {at(place.sink - 2 * lineHeight, 'CHAPTER ONE')}
          {at(place.sink, <em>{book.running?.chapter || SAMPLE_CHAPTER}</em>)}
          {lines(place.sink + 4 * lineHeight)}
        </>
      );
    case 'front':
      return (
        <>
          {at(place.sink, 'Contents')}
          {lines(place.sink + 4 * lineHeight)}
        </>
      );
    default:
      return lines(place.top);
  }
}

function DraftMark({ o, place, isShown }: Pick<PageMockProps, 'o'> & { place: MockGeometry; isShown: boolean }) {
  const { mode } = o.draft;
  if (mode === 'diagonal') {
    const angle = (Math.atan(place.proportion) * 180) / Math.PI;
    return (
      <span className="draft" style={{ rotate: `${-angle}deg` }}>
        {draftText(o)}
      </span>
    );
  }
  if (mode !== 'top' && mode !== 'bottom') return null;
  const top = mode === 'top' ? place.top / 2 : 1 - place.bottom / 2;
  return (
    <span className={`draft-line ${isShown ? 'shown' : ''}`} style={{ top: percent(top) }}>
      {draftText(o)}
    </span>
  );
}

interface PagePreviewRowProps {
  o: PdfOptions;
  book?: PreviewBook;
  pages: readonly MockRequest[];
  highlight?: Highlight;
  note?: string;
}

/** A few small pages side by side. */
export function PagePreviewRow({ o: chosen, book = {}, pages, highlight, note }: PagePreviewRowProps) {
  const o = optionsInEffect(chosen);
  const family = useBookFont(o.font);
  return (
    <div>
      <div className="mocks" style={{ '--page': pages.length > 2 ? '132px' : '200px' } as CSSProperties}>
        {pages.map((page) => (
          <PageMock key={`${page.kind}${page.n}`} {...page} o={o} book={book} family={family} highlight={highlight} />
        ))}
      </div>
      {note && <p className="caption">{note}</p>}
    </div>
  );
}
