import { Fragment, useEffect, useState } from 'react';
import { pictureTitle, ppiNote } from '../../../shared/book/images/index.ts';
import type { PictureResolution } from '../../../shared/book/types.ts';
import type { BookPictures, PictureUse } from '../../../shared/library/types.ts';
import { formatBytes, formatCount } from '../../app/format.ts';
import { ipcInvoke } from '../../app/request.ts';
import { Icon } from '../../kit/Icon.tsx';
import type { BookSession } from '../bookSession.ts';
import type { BookView } from '../bookView.ts';
import { bookImageUrl } from '../pictures/pictureFiles.ts';

interface RailImagesProps {
  session: BookSession;
  view: BookView;
  /** A picture was chosen. */
  onPick: () => void;
}

/** In pixels: three times what is shown, for the finest displays. */
const THUMB = 108;

type Resolutions = ReadonlyMap<string, PictureResolution>;

/** Every picture of the book in reading order. */
export function RailImages({ session, view: { picturesKey, labels }, onPick }: RailImagesProps) {
  const { bookId } = session;
  const [isOpen, setOpen] = useState(railImagesOpenPref.read);
  const [data, setData] = useState<BookPictures>();
  const [resolutions, setResolutions] = useState<Resolutions>();
  const hasPictures = !!data?.pictures.length;

  useEffect(() => {
    let isStale = false;
    ipcInvoke('book:pictures', bookId).then(
      (answer) => isStale || setData(answer),
      () => {},
    );
    return () => {
      isStale = true;
    };
  }, [bookId, picturesKey]);

  useEffect(() => {
    if (!isOpen || !hasPictures) return;
    let isStale = false;
    const take = (pictures: PictureResolution[]) =>
      isStale || setResolutions(new Map(pictures.map((picture) => [picture.src, picture])));
    ipcInvoke('pdf:pictureResolution', bookId, null).then(
      ({ pictures }) => take(pictures),
      () => take([]),
    );
    return () => {
      isStale = true;
    };
  }, [bookId, picturesKey, isOpen, hasPictures]);

  const toggle = () => {
    railImagesOpenPref.write(!isOpen);
    setOpen(!isOpen);
  };
  const pick = ({ chapterId, src, nth }: PictureUse) => {
    onPick();
    void session.revealPicture({ chapterId, src, nth });
  };

  return (
    <>
      <button
        type="button"
        className="rail-images"
        data-rail-row
        aria-expanded={isOpen}
        title={isOpen ? 'Hide the pictures' : 'Show every picture in the book'}
        onClick={toggle}
      >
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
        Images {data && <span className="count">{formatCount(data.pictures.length)}</span>}
      </button>
      {isOpen && !data && <p className="rail-note">Loading…</p>}
      {isOpen && data && !hasPictures && <p className="rail-note">No pictures in this book</p>}
      {isOpen &&
        data?.pictures.map((picture, at) => {
          const heading = labels.get(picture.chapterId)?.heading || 'Untitled';
          return (
            <Fragment key={`${picture.chapterId} ${picture.src} ${picture.nth}`}>
              {picture.chapterId !== data.pictures[at - 1]?.chapterId && (
                <p className="rail-note cut" title={heading}>
                  {heading}
                </p>
              )}
              <PictureRow bookId={bookId} picture={picture} {...{ resolutions }} reduce={data.reduce} onPick={pick} />
            </Fragment>
          );
        })}
    </>
  );
}

interface PictureRowProps {
  bookId: string;
  picture: PictureUse;
  resolutions: Resolutions | undefined;
  reduce: boolean;
  onPick: (picture: PictureUse) => void;
}

function PictureRow({ bookId, picture, resolutions, reduce, onPick }: PictureRowProps) {
  const { src, found, width, height, bytes } = picture;
  const title = pictureTitle(picture);
  const facts = found
    ? `${formatCount(width)} × ${formatCount(height)} px · ${formatBytes(bytes)}`
    : 'Picture file not found';
  const note = found ? ppiNote(resolutions?.get(src), reduce) : undefined;
  return (
    <button
      type="button"
      className={`rail-picture ${found ? '' : 'missing'}`}
      data-rail-row
      title={[title, src, facts, note && `${note.text}: ${note.tip}`].filter(Boolean).join('\n')}
      onClick={() => onPick(picture)}
    >
      {found ? (
        <img
          src={bookImageUrl(bookId, src, { height: THUMB })}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
        />
      ) : (
        <Icon name="alert" size={14} />
      )}
      <b>{title}</b>
      <small>{facts}</small>
      {found && !resolutions && <small>ppi…</small>}
      {note && <small className={note.warn ? 'warn' : ''}>{note.text}</small>}
    </button>
  );
}

const KEY = 'marrowleaf.railImagesOpen';

/** Whether the list is open, for all books and from one start to the next. */
const railImagesOpenPref = {
  read(): boolean {
    try {
      return localStorage.getItem(KEY) === '1';
    } catch {
      return false;
    }
  },
  write(isOpen: boolean): void {
    try {
      localStorage.setItem(KEY, isOpen ? '1' : '0');
    } catch {} // it stays as it is until the window closes
  },
};
