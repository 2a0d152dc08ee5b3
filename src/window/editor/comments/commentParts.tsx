import { useSyncExternalStore } from 'react';
import { countOf } from '../../app/format.ts';
import { Icon } from '../../kit/Icon.tsx';
import { useChapter } from '../chapterContext.ts';
import type { PanelTab } from '../sidePanel/panelTabs.ts';
import { CommentsPanel } from './CommentsPanel.tsx';
import { commentsTool } from './commentsTool.ts';

/** What the comments add to the screen of a chapter. */

function useOpenCount(): number {
  const { session, chapterId } = useChapter();
  const comments = session.comments.of(chapterId);
  return useSyncExternalStore(comments.subscribe, comments.openCount);
}

export const commentsTab: PanelTab = {
  id: 'notes',
  icon: 'note',
  label: 'Comments',
  showTitle: 'Show comments',
  marks: 'show-notes',
  useStatus() {
    const count = useOpenCount();
    return { isOffered: true, count, hasNews: count > 0 };
  },
  Body: CommentsPanel, // there at once: what the writer types next goes into the box of a new comment
};

export function CommentButton() {
  const comments = useChapter().toolOf(commentsTool);
  return (
    <button
      type="button"
      className="btn quiet small"
      title="Add a comment to the selected text (Ctrl+Alt+M)"
      onClick={comments.addComment}
    >
      <Icon name="note" />
      Comment
    </button>
  );
}

export function OpenCommentsLink() {
  const { panel } = useChapter();
  const count = useOpenCount();
  if (!count) return null;
  return (
    <button type="button" className="link" onClick={() => panel.open('notes')}>
      {countOf(count, 'open comment')}
    </button>
  );
}
