import { type KeyboardEvent, useEffect, useEffectEvent, useRef } from 'react';
import { useApp } from '../app/context.ts';
import { registerFlush, settlesInTime, trackSave, type Unsaved } from '../app/flush.ts';
import { TextArea } from '../kit/TextArea.tsx';
import type { ChapterEditorProps } from './chapterEditorProps.ts';
import { PRINTED_LINE } from './printedLines.ts';
import { autosaveMs } from './saving/chapterSaving.ts';
import { useTypedText } from './useTypedText.ts';

interface ChapterTitleProps
  extends Pick<ChapterEditorProps, 'title' | 'titlePlaceholder' | 'canRename' | 'onRename' | 'autoFocus'> {
  /** The writer is through with the title and goes on to the text. */
  onDone: () => void;
}

/** The chapter's title on its page. It is stored when the writer leaves it, and by itself while they are at it. */
export function ChapterTitle({ title, titlePlaceholder, canRename, onRename, autoFocus, onDone }: ChapterTitleProps) {
  const { settings } = useApp();
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    if (autoFocus === 'title') field.current?.focus();
  }, [autoFocus]);
  const { text, setText, committed } = useTypedText(title);
  const atFirst = useRef(title);
  const autosave = useRef<ReturnType<typeof setTimeout>>(undefined);
  const lastStored = useRef<Promise<void>>(Promise.resolve());

  const store = async (next: string) => {
    if (next === committed.current) return;
    committed.current = next;
    const isStored = await onRename(next);
    // What could not be stored is tried again when the writer leaves the title once more.
    if (!isStored && committed.current === next) committed.current = title;
  };
  const commit = ({ currentTarget: box }: { currentTarget: HTMLTextAreaElement }) => {
    clearTimeout(autosave.current);
    autosave.current = undefined;
    // One after the other: the answer for the one before would be taken for a title from elsewhere.
    lastStored.current = trackSave(lastStored.current.then(() => store(box.value.trim())));
  };
  const saveLast = useEffectEvent(async (): Promise<Unsaved[]> => {
    const box = field.current!;
    commit({ currentTarget: box });
    const isAnswered = await settlesInTime(lastStored.current);
    const typed = box.value.trim();
    return !typed || (isAnswered && typed === committed.current) ? [] : [{ what: `the title “${typed}”` }];
  });
  useEffect(() => registerFlush(() => saveLast()), []);
  const type = (typed: string, currentTarget: HTMLTextAreaElement) => {
    setText(typed);
    autosave.current ??= setTimeout(commit, autosaveMs(settings.autosaveSeconds), { currentTarget });
  };
  const takeKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') type(atFirst.current, event.currentTarget);
    if (event.key !== 'Enter' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    commit(event);
    onDone();
  };

  return (
    <TextArea
      ref={field}
      className="chapter-title"
      {...PRINTED_LINE}
      rows={1}
      aria-label="Chapter title"
      spellCheck={false}
      placeholder={titlePlaceholder}
      disabled={!canRename}
      value={text}
      onChange={({ target }) => type(target.value, target)}
      onKeyDown={takeKey}
      onFocus={() => {
        atFirst.current = text;
      }}
      onBlur={commit}
    />
  );
}
