import { type FocusEvent, memo, type ReactNode, useLayoutEffect, useRef } from 'react';
import { COMMENT_COLORS } from '../../../shared/book/comments.ts';
import { shorten } from '../../../shared/book/values.ts';
import { shortDateText } from '../../app/format.ts';
import { Icon } from '../../kit/Icon.tsx';
import { onSingle } from '../../kit/onSingle.ts';
import { TextArea } from '../../kit/TextArea.tsx';
import { pressedByKey } from '../sidePanel/goOnBeside.ts';
import type { ChapterComment } from './comment.ts';
import type { OpenComments } from './commentsTool.ts';

/** How much of a passage is shown: as it stands in the text, and when it is gone from there. */
const QUOTE_MAX = 90;
const GONE_QUOTE_MAX = 50;

/** What takes a comment away from where it stands; with the button, when the keyboard pressed it. */
type Removal = (comment: ChapterComment, button: HTMLElement | undefined) => void;

interface CommentCardProps {
  comment: ChapterComment;
  comments: OpenComments;
  isInText: boolean;
  isActive: boolean;
  onResolve: Removal;
  onDelete: Removal;
}

/** A comment: the words that it is about, what it says, and what can be done with it. */
export const CommentCard = memo(function CommentCard(props: CommentCardProps) {
  const { comment, comments, isActive, onResolve, onDelete } = props;
  const { id, text, color, resolved, resolvedAt, updated, created } = comment;
  const states = `${isActive ? ' active' : ''}${resolved ? ' resolved' : ''}`;
  return (
    <article className={`remark comment sn-${color}${states}`} data-comment={id}>
      <Quote {...props} />
      {resolved ? (
        <p>{text || <i>No comment</i>}</p>
      ) : (
        <CommentBox
          value={text}
          placeholder="Write a comment…"
          autoFocus={() => comments.takesFocus(id)}
          onChange={(text) => comments.change(id, { text })}
          onLeave={comments.leaveBox}
          onFocus={() => comments.noteBox(id)}
          onBlur={({ target }) => target !== document.activeElement && comments.noteBox()}
        />
      )}
      <footer>
        {!resolved && <ColorDots chosen={color} onChoose={(color) => comments.change(id, { color })} />}
        <span className="gap">
          {shortDateText((resolved && resolvedAt) || updated) || shortDateText(created)}
          {resolved && ' · resolved'}
        </span>
        <button
          type="button"
          className="link"
          title={resolved ? 'Reopen this comment' : 'Mark as resolved'}
          onClick={onSingle((event) => onResolve(comment, pressedByKey(event)))}
        >
          {resolved ? 'Reopen' : 'Resolve'}
        </button>
        <button
          type="button"
          className="icon-btn"
          title="Delete comment"
          aria-label="Delete comment"
          onClick={onSingle((event) => onDelete(comment, pressedByKey(event)))}
        >
          <Icon name="trash" size={14} />
        </button>
      </footer>
    </article>
  );
});

function Quote({ comment: { id, quote }, comments, isInText }: CommentCardProps): ReactNode {
  if (!isInText)
    return (
      <button type="button" className="quote" title="The passage is no longer in the chapter" disabled>
        <Icon name="alert" size={14} /> Passage removed: “{shorten(quote, GONE_QUOTE_MAX, GONE_QUOTE_MAX)}”
      </button>
    );
  return (
    <button type="button" className="quote" title="Show this passage" onClick={() => comments.select(id)}>
      <q>{shorten(quote, QUOTE_MAX, QUOTE_MAX - 2)}</q>
    </button>
  );
}

interface CommentBoxProps {
  value: string;
  placeholder: string;
  /** Asked once the box is there. */
  autoFocus: () => boolean;
  onChange: (text: string) => void;
  onLeave: () => void;
  onFocus: () => void;
  /** Also told when the whole window loses the focus: then the writer comes back to the box. */
  onBlur: (event: FocusEvent<HTMLTextAreaElement>) => void;
}

/** A text that grows with what is written in it. */
function CommentBox({ autoFocus, onChange, onLeave, ...box }: CommentBoxProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  // Before the next key: what is typed now is meant for the comment.
  useLayoutEffect(() => {
    if (autoFocus()) field.current!.focus();
  }, []);
  return (
    <TextArea
      {...box}
      ref={field}
      rows={1}
      aria-label="Comment"
      onChange={({ target }) => onChange(target.value)}
      onKeyDown={({ key }) => key === 'Escape' && onLeave()}
    />
  );
}

interface ColorDotsProps {
  chosen: ChapterComment['color'];
  onChoose: (color: ChapterComment['color']) => void;
}

const ColorDots = ({ chosen, onChoose }: ColorDotsProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame of its own
  <span className="colors" role="group" aria-label="Comment color">
    {COMMENT_COLORS.map((color) => (
      <button
        key={color}
        type="button"
        className={color}
        title={`${color[0]!.toUpperCase()}${color.slice(1)}`}
        aria-label={`${color} comment`}
        aria-pressed={color === chosen}
        onClick={() => onChoose(color)}
      />
    ))}
  </span>
);
