import { memo } from 'react';
import type { BookSummary, BrokenBook } from '../../shared/library/types.ts';
import { countOf } from '../app/format.ts';
import { DropdownMenu } from '../kit/DropdownMenu.tsx';
import { Icon } from '../kit/Icon.tsx';
import { onSingle } from '../kit/onSingle.ts';
import { timeAgo } from '../kit/timeAgo.ts';
import { BookCover } from './BookCover.tsx';
import { bookMenu } from './bookMenu.ts';
import { bookSizeText, nameOf, type ShelfBook } from './shelfList.ts';
import { useCoverDrop } from './useCoverDrop.ts';
import type { ShelfActions } from './useShelfActions.ts';

export interface CardProps<Book = BookSummary> {
  book: Book;
  /** The name of its folder, where another book has the same title. */
  folder?: string | undefined;
  actions: ShelfActions;
}

/** One book on the shelf. What the filter leaves out is only hidden, so that typing builds no card anew. */
export const BookCard = memo(({ book, folder, actions, hidden }: CardProps<ShelfBook> & { hidden: boolean }) => (
  <article
    className={`book-card ${isArchived(book) ? 'archived' : ''}`}
    aria-label={nameOf(book, folder)}
    hidden={hidden}
    data-book={book.id}
  >
    <Card book={book} folder={folder} actions={actions} />
  </article>
));

const isArchived = (book: ShelfBook) => !book.broken && book.location === 'archive';

function Card({ book, folder, actions }: CardProps<ShelfBook>) {
  if (book.broken) return <BrokenCard book={book} actions={actions} />;
  const Kind = isArchived(book) ? ArchivedCard : ActiveCard;
  return <Kind book={book} folder={folder} actions={actions} />;
}

function ActiveCard({ book, folder, actions }: CardProps) {
  const drop = useCoverDrop((picture) => actions.dropCover(book, picture));
  const { title, pinned } = book;
  return (
    <>
      <button
        type="button"
        className={`stand ${drop.isTarget ? 'drop' : ''}`}
        title="Open book"
        onClick={() => actions.open(book)}
        {...drop.handlers}
      >
        <BookCover book={book} />
      </button>
      <button
        type="button"
        className="pin"
        aria-pressed={!!pinned}
        title={pinned ? 'Unpin from top' : 'Pin to top of the bookshelf'}
        onClick={onSingle(() => actions.togglePin(book))}
      >
        <Icon name="pin" size={14} />
      </button>
      <About book={book} folder={folder} onOpen={() => actions.open(book)} />
      <footer>
        <Edited book={book} />
        <button
          type="button"
          className="btn small quiet"
          title={`Export "${title}" as PDF, Word, OpenDocument, Markdown or text`}
          onClick={() => actions.openExport(book)}
        >
          <Icon name="download" size={14} />
          <span>Export</span>
        </button>
        <DropdownMenu className="icon-btn small" title="Book actions" items={() => bookMenu(book, folder, actions)} />
      </footer>
    </>
  );
}

function ArchivedCard({ book, folder, actions }: CardProps) {
  return (
    <>
      <span className="stand" title="Archived — use Restore to put it back on the bookshelf">
        <BookCover book={book} />
      </span>
      <About book={book} folder={folder} />
      <footer>
        <Edited book={book} />
        <button type="button" className="btn small quiet" onClick={onSingle(() => actions.restore(book))}>
          <Icon name="restore" size={14} />
          Restore
        </button>
        <DropdownMenu className="icon-btn small" title="Book actions" items={() => bookMenu(book, folder, actions)} />
      </footer>
    </>
  );
}

function BrokenCard({ book, actions }: CardProps<BrokenBook>) {
  const { title, error } = book;
  return (
    <>
      <button type="button" className="stand" title="Open book" onClick={() => actions.showError(error)}>
        <BookCover book={{ ...book, coverRev: 0 }} />
      </button>
      <div className="about">
        <h2 className="book-title" title={title}>
          {title}
        </h2>
        <p className="error" title={error}>
          {error}
        </p>
      </div>
    </>
  );
}

/** A cut line costs a layer of its own, and hundreds of them slow every scroll: only what may not fit is cut. */
const cutFrom = (length: number, text: string) => (text.length > length ? 'cut' : undefined);

function About({ book, folder, onOpen }: Omit<CardProps, 'actions'> & { onOpen?: () => void }) {
  const { title, author, words, chapters } = book;
  return (
    <div className="about">
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: for the keyboard the cover is there */}
      <h2 className="book-title" title={title} onClick={onOpen}>
        {title}
      </h2>
      {folder && (
        <p className={cutFrom(30, folder)} title={folder}>
          Folder: {folder}
        </p>
      )}
      <p className={cutFrom(40, author)} title={author}>
        {author || <i>No author set</i>}
      </p>
      <p>
        {countOf(words, 'word')} · <span title={bookSizeText(book)}>{countOf(chapters, 'chapter')}</span>
      </p>
    </div>
  );
}

function Edited({ book: { modified, openNotes } }: { book: BookSummary }) {
  const text = `Edited ${timeAgo(modified)}${openNotes > 0 ? ` · ${countOf(openNotes, 'open note')}` : ''}`;
  return (
    <span className={cutFrom(26, text)} title={text}>
      {text}
    </span>
  );
}
