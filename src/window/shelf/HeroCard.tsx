import { formatCount } from '../app/format.ts';
import { DropdownMenu } from '../kit/DropdownMenu.tsx';
import { Icon } from '../kit/Icon.tsx';
import { timeAgo } from '../kit/timeAgo.ts';
import type { CardProps } from './BookCard.tsx';
import { BookCover } from './BookCover.tsx';
import { bookMenu } from './bookMenu.ts';
import { bookSizeText, nameOf } from './shelfList.ts';
import { useCoverDrop } from './useCoverDrop.ts';

/** The book in hand, to go on where the writer left off. */
export function HeroCard({ book, folder, actions }: CardProps) {
  const drop = useCoverDrop((picture) => actions.dropCover(book, picture));
  const { title, author, lastChapter, words, chapters, todayWords = 0, openNotes = 0 } = book;
  const line = [folder && `Folder: ${folder}`, lastChapter?.heading, `edited ${timeAgo(book.modified)}`, author]
    .filter(Boolean)
    .join(' · ');
  return (
    <article className={`hero ${drop.isTarget ? 'drop' : ''}`} aria-label={nameOf(book, folder)} data-book={book.id}>
      <button
        type="button"
        className="stand"
        title="Continue writing"
        onClick={() => actions.continueWriting(book)}
        {...drop.handlers}
      >
        <BookCover book={book} />
      </button>
      <div className="about">
        <p className="small muted">Pick up where you left off</p>
        <h2 title={title}>
          {book.pinned && (
            <span className="pinned" title="Pinned">
              <Icon name="pin" size={20} />
            </span>
          )}
          {title}
        </h2>
        <p className="muted cut">{line}</p>
        <dl>
          <Figure value={words} name="words" />
          <Figure value={chapters} name={chapters === 1 ? 'chapter' : 'chapters'} title={bookSizeText(book)} />
          <Figure value={todayWords} name="today" />
          <Figure value={openNotes} name={openNotes === 1 ? 'open note' : 'open notes'} />
        </dl>
        <div className="row">
          <button type="button" className="btn main" onClick={() => actions.continueWriting(book)}>
            <Icon name="pen" />
            Continue writing
          </button>
          <button type="button" className="btn quiet" onClick={() => actions.openExport(book)}>
            <Icon name="download" />
            Export
          </button>
          <button type="button" className="btn quiet" onClick={() => actions.openDetails(book)}>
            <Icon name="info" />
            Details
          </button>
          <DropdownMenu title="Book actions" items={() => bookMenu(book, folder, actions)} />
        </div>
      </div>
    </article>
  );
}

const Figure = ({ value, name, title }: { value: number; name: string; title?: string }) => (
  <div title={title}>
    <dt>{name}</dt>
    <dd>{formatCount(value)}</dd>
  </div>
);
