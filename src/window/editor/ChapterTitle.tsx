import { type KeyboardEvent, useEffect, useRef } from 'react';
import { trackSave } from '../app/flush.ts';
import type { ChapterEditorProps } from './chapterEditorProps.ts';
import { useTypedText } from './useTypedText.ts';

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
  const { text, setText, committed } = useTypedText(title);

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
