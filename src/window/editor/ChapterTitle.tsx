import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { trackSave } from '../app/flush.ts';
import type { ChapterEditorProps } from './chapterEditorProps.ts';

interface ChapterTitleProps
  extends Pick<ChapterEditorProps, 'title' | 'titlePlaceholder' | 'canRename' | 'onRename' | 'autoFocus'> {
  /** The writer is through with the title and goes on to the text. */
  onDone: () => void;
}

/** The chapter's title on its page. It is stored when the writer leaves it. */
export function ChapterTitle({ title, titlePlaceholder, canRename, onRename, autoFocus, onDone }: ChapterTitleProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    if (autoFocus === 'title') field.current?.focus();
  }, [autoFocus]);
  const [text, setText] = useState(title);
  const [given, setGiven] = useState(title);
  const committed = useRef(title);
  if (given !== title) {
    setGiven(title);
    // The writer may have typed on while it was stored, and be it a blank.
    const typed = text.trim();
    if (typed === committed.current && typed !== title) setText(title);
  }
  useLayoutEffect(() => {
    committed.current = title;
  }, [title]);

  const commit = async () => {
    const next = text.trim();
    if (next === committed.current) return;
    committed.current = next;
    const isStored = await trackSave(onRename(next));
    // What could not be stored is tried again when the writer leaves the title once more.
    if (!isStored && committed.current === next) committed.current = title;
  };
  const takeKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') setText(title);
    if (event.key !== 'Enter' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    void commit();
    onDone();
  };

  return (
    <textarea
      ref={field}
      className="chapter-title"
      rows={1}
      aria-label="Chapter title"
      spellCheck={false}
      placeholder={titlePlaceholder}
      disabled={!canRename}
      value={text}
      onChange={(event) => setText(event.target.value.replace(/\s*\n\s*/g, ' '))}
      onKeyDown={takeKey}
      onBlur={commit}
    />
  );
}
