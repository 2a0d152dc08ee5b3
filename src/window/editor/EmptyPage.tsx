import type { ReactNode } from 'react';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import type { BookSession } from './bookSession.ts';
import type { BookView } from './bookView.ts';

interface EmptyPageProps {
  session: BookSession;
  view: BookView;
  rail: ReactNode;
}

/** Enter begins the book, unless the writer is at something else. */
const takeFreeFocus = (button: HTMLButtonElement | null) => {
  if (document.activeElement === document.body) button?.focus({ preventScroll: true });
};

/** The sheet without a chapter on it. */
export function EmptyPage({ session, view: { isReading, places }, rail }: EmptyPageProps) {
  return (
    <main className="writing">
      <div className="desk">
        <article className="sheet blank">
          {isReading ? (
            <Spinner size={20} />
          ) : places.length ? (
            <div className="empty">
              <Icon name="file" size={36} strokeWidth={1} />
              <p>No chapter is open. Choose one from the list beside the page.</p>
            </div>
          ) : (
            <div className="empty">
              <Icon name="file" size={36} strokeWidth={1} />
              <p>This book has no chapters yet.</p>
              <button ref={takeFreeFocus} type="button" className="btn main" onClick={() => session.addChapter('body')}>
                <Icon name="plus" />
                Add the first chapter
              </button>
            </div>
          )}
        </article>
        {rail}
      </div>
    </main>
  );
}
