import { useEffect } from 'react';
import { formatCount } from '../app/format.ts';
import { Icon } from '../kit/Icon.tsx';
import type { BookSession } from './bookSession.ts';
import type { BookView } from './bookView.ts';

interface DatesHintProps {
  session: BookSession;
  view: BookView;
  isReviewing: boolean;
  onReview: () => void;
}

/** Offers to turn the dates of a diary into subheadings. */
export function DatesHint({ session, view: { bareDates }, isReviewing, onReview }: DatesHintProps) {
  useEffect(() => {
    if (!isReviewing) void session.scanDates();
  }, [session, isReviewing]);
  if (isReviewing || !bareDates) return null;
  return (
    <div className="banner" role="status">
      <Icon name="info" />
      <p>
        <b>This book looks like a diary or journal:</b> {formatCount(bareDates)} entries start with a line that is only
        a date. Make the dates subheadings so each entry stands out?
      </p>
      <button type="button" className="link" onClick={session.dismissDates}>
        Not for this book
      </button>
      <button type="button" className="btn main" onClick={onReview}>
        Review…
      </button>
    </div>
  );
}
