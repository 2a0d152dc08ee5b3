import { textOf } from '../../shared/book/values.ts';
import type { OpenedBook } from '../../shared/library/types.ts';
import { useApp } from '../app/context.ts';
import { ipcInvoke } from '../app/request.ts';
import { screens } from '../app/screens.ts';
import { useShowError } from '../app/useShowError.ts';
import { DropdownMenu } from '../kit/DropdownMenu.tsx';
import { Icon } from '../kit/Icon.tsx';
import { BookCover } from '../shelf/BookCover.tsx';
import type { BookSession } from './bookSession.ts';

export type BookDialog = 'details' | 'export' | 'sceneBreaks' | 'dates';

interface BookBarProps {
  book: OpenedBook;
  session: BookSession;
  onDialog: (dialog: BookDialog) => void;
}

/** The book's name, the way back, and what concerns the whole book. */
export function BookBar({ book, session, onDialog }: BookBarProps) {
  const app = useApp();
  const showError = useShowError();
  const { OfflineBadge, CloudBadge } = screens;
  const { id } = book.manifest;
  const title = textOf(book.manifest.title);
  const author = textOf(book.manifest.author);

  const leaveFor = async (go: () => void) => {
    await session.flushBook();
    go();
  };
  const moreItems = () => [
    {
      label: 'Find & fix scene breaks…',
      icon: 'search' as const,
      onClick: () => onDialog('sceneBreaks'),
    },
    {
      label: 'Diary dates → subheadings…',
      icon: 'heading' as const,
      onClick: () => onDialog('dates'),
    },
    {
      label: 'Show book folder',
      icon: 'folder' as const,
      onClick: () => void ipcInvoke('library:openFolder', id).catch(showError),
    },
    { label: 'Reload from disk', icon: 'restore' as const, onClick: () => void session.reload({ flush: true }) },
  ];

  return (
    <header className="book-bar">
      <button type="button" className="btn quiet" onClick={() => leaveFor(app.goShelf)}>
        <Icon name="back" />
        Bookshelf
      </button>
      <BookCover book={{ id, title, coverRev: book.coverRev }} small />
      <div className="book-name" title={title}>
        <h1 className="cut" dir="auto">
          {title}
        </h1>
        <p className="cut">{author ? `by ${author}` : 'No author set'}</p>
      </div>
      <OfflineBadge compact />
      <CloudBadge compact />
      <button type="button" className="btn quiet" onClick={() => leaveFor(() => app.openCharacters(id, { title }))}>
        <Icon name="users" />
        Characters
      </button>
      <button type="button" className="btn quiet" onClick={() => onDialog('details')}>
        <Icon name="info" />
        Details
      </button>
      <button type="button" className="btn quiet" onClick={() => onDialog('export')}>
        <Icon name="download" />
        Export
      </button>
      <DropdownMenu title="More" items={moreItems} />
      <button
        type="button"
        className="icon-btn"
        title="Settings (Ctrl+,)"
        aria-label="Settings"
        onClick={() => app.openSettings()}
      >
        <Icon name="gear" />
      </button>
    </header>
  );
}
