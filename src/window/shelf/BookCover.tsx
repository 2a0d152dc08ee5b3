import { type CSSProperties, useState } from 'react';
import type { BookSummary } from '../../shared/library/types.ts';
import { coverAddress, coverColor } from './cover.ts';

interface BookCoverProps {
  book: Pick<BookSummary, 'id' | 'title' | 'coverRev'> & Partial<Pick<BookSummary, 'subtitle' | 'author'>>;
  /** A narrow tile that has room for one letter only. */
  small?: boolean;
}

/** Characters that a cover has room for in large letters. */
const LONG = 32;

/** A book's cover picture, or cloth in the book's own colour with its title on it. */
export function BookCover({ book, small }: BookCoverProps) {
  const { id, title, subtitle, author, coverRev } = book;
  const [failedRev, setFailedRev] = useState(0);
  const className = small ? 'cover small-cover' : 'cover';
  if (coverRev && coverRev !== failedRev)
    return (
      <img
        className={className}
        src={coverAddress(id, coverRev)}
        alt={`Cover of ${title}`}
        draggable={false}
        decoding="async"
        loading="lazy"
        onError={() => setFailedRev(coverRev)}
      />
    );
  return (
    <span className={className} style={{ '--cover': coverColor(id || title) } as CSSProperties}>
      {small ? (
        <b>{[...title.trim()][0]?.toUpperCase() ?? '?'}</b>
      ) : (
        <>
          <span>
            <b className={title.length > LONG ? 'long' : undefined}>{title}</b>
            {subtitle && <i>{subtitle}</i>}
          </span>
          <small>{author}</small>
        </>
      )}
    </span>
  );
}
