import './comments.css';
import { useCallback, useEffect, useReducer, useRef, useState, useSyncExternalStore } from 'react';
import { shorten } from '../../../shared/book/values.ts';
import { useDialogs } from '../../kit/dialogService.ts';
import { Icon } from '../../kit/Icon.tsx';
import { useChapter } from '../chapterContext.ts';
import { goOnBeside } from '../sidePanel/goOnBeside.ts';
import { LongList } from '../sidePanel/LongList.tsx';
import { CommentCard } from './CommentCard.tsx';
import { type ChapterComment, inTextOrder } from './comment.ts';
import { commentsTool, type OpenComments } from './commentsTool.ts';

/** So much of a comment is shown when it is to be deleted. */
const SHOWN_TEXT = 120;
const CARD_HEIGHT = 112;

/**
 * Cards far away rest, and the browser only guesses how high they are: it would scroll to where this one is not. So all are
 * laid out for a frame, after which each keeps its height.
 */
function showCard(card: Element): void {
  const list = card.closest('.side-body')!;
  list.classList.add('laid-out');
  card.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  requestAnimationFrame(() => setTimeout(() => list.classList.remove('laid-out')));
}

/** The Comments tab: the open comments in the order of their passages, and the resolved ones behind them. */
export function CommentsPanel() {
  const comments = useChapter().toolOf(commentsTool);
  const isLaid = useSyncExternalStore(comments.subscribe, () => comments.getView().isLaid);
  // Another chapter's text is painted first. Until its comments lie over it, the last ones stay; and if the writer has gone
  // to one of them meanwhile, until they leave it.
  const shown = useRef<OpenComments>(undefined);
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  const box = shown.current !== comments ? document.activeElement?.closest('.comment textarea') : undefined;
  if (isLaid && !box) shown.current = comments;
  useEffect(() => {
    box?.addEventListener('blur', drawAgain);
    return () => box?.removeEventListener('blur', drawAgain);
  }, [box]);
  return shown.current && <Comments key={shown.current.chapterId} comments={shown.current} />;
}

function Comments({ comments }: { comments: OpenComments }) {
  const { list, inText, activeId, pressed } = useSyncExternalStore(comments.subscribe, comments.getView);
  const [showsResolved, setShowsResolved] = useState(false);
  const dialogs = useDialogs();

  useEffect(() => {
    const card = pressed && document.querySelector(`[data-comment="${CSS.escape(pressed.id)}"]`);
    if (card) showCard(card);
  }, [pressed]);

  const resolve = useCallback(
    ({ id, resolved }: ChapterComment, button: HTMLElement | undefined) => {
      goOnBeside(button);
      comments.resolve(id, !resolved);
    },
    [comments],
  );
  const remove = useCallback(
    async ({ id, text }: ChapterComment, button: HTMLElement | undefined) => {
      const message = `“${shorten(text, SHOWN_TEXT, SHOWN_TEXT)}”`;
      const question = { title: 'Delete this comment?', message, confirmLabel: 'Delete comment', danger: true };
      if (text.trim() && !(await dialogs.confirm(question))) return;
      goOnBeside(button);
      comments.remove(id);
    },
    [comments, dialogs],
  );

  if (!list.length)
    return (
      <div className="empty">
        <Icon name="note" />
        <h2>No comments in this chapter.</h2>
        <p>
          Select some text and choose <b>Comment</b> in the toolbar (or press Ctrl+Alt+M) to pin a comment to it.
          Comments are kept with the book, not in the chapter text.
        </p>
      </div>
    );

  const ordered = inTextOrder(list, inText);
  const open = ordered.filter((comment) => !comment.resolved);
  const resolved = ordered.filter((comment) => comment.resolved);
  const cards = (items: readonly ChapterComment[]) => (
    <LongList className="remarks" items={items} idOf={({ id }) => id} itemHeight={CARD_HEIGHT} activeId={activeId}>
      {(comment) => (
        <CommentCard
          key={comment.id}
          comment={comment}
          comments={comments}
          isInText={inText.includes(comment.id)}
          isActive={comment.id === activeId}
          onResolve={resolve}
          onDelete={remove}
        />
      )}
    </LongList>
  );
  return (
    <>
      {open.length > 0 && cards(open)}
      {resolved.length > 0 && (
        <button
          type="button"
          className="fold"
          aria-expanded={showsResolved}
          onClick={() => setShowsResolved(!showsResolved)}
        >
          <Icon name="chevronRight" size={13} />
          {resolved.length} resolved
        </button>
      )}
      {showsResolved && resolved.length > 0 && cards(resolved)}
    </>
  );
}
