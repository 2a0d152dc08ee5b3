import './chapter.css';
import './text/editable.css';
import { type MouseEvent, useImperativeHandle, useState } from 'react';
import { ChapterBanners } from './ChapterBanners.tsx';
import { ChapterSheet } from './ChapterSheet.tsx';
import { type ChapterContext, ChapterContextValue } from './chapterContext.ts';
import type { ChapterEditorProps } from './chapterEditorProps.ts';
import { ShownCounts } from './counts.ts';
import { Hosted } from './Hosted.tsx';
import { hostedParts } from './hostedParts.ts';
import type { OpenChapter } from './openChapter.ts';
import { StatusBar } from './StatusBar.tsx';
import type { ChapterEditorHandle } from './saving/chapterSaving.ts';
import { useSaveKey } from './saving/useSaveKey.ts';
import { useSaveOnTurning } from './saving/useSaveOnTurning.ts';
import { SidePanel } from './sidePanel/SidePanel.tsx';
import { Toolbar } from './Toolbar.tsx';
import { useStrayKeys } from './useStrayKeys.ts';

/** The open chapter: tools, page and status. The rail stays as it is while one chapter gives way to another. */
export function ChapterEditor({ ref, ...props }: ChapterEditorProps) {
  const [opened, setOpened] = useState<{ chapter: OpenChapter; props: Omit<ChapterEditorProps, 'ref'> }>();
  const [counts] = useState(() => new ShownCounts());
  const chapter = opened?.chapter;
  // Until the next chapter is open, everything around the page belongs to the last one.
  const isTurning = opened?.props.chapterId !== props.chapterId;
  const context: ChapterContext | undefined = opened && {
    ...(isTurning ? opened.props : props),
    ...opened.chapter,
    counts,
  };

  useSaveKey(chapter?.saving);
  useSaveOnTurning(chapter?.saving);
  useStrayKeys(chapter?.editor);
  useImperativeHandle<Handle, Handle>(ref, () => handleOf(chapter), [chapter]);

  const pressDesk = (event: MouseEvent<HTMLElement>) => {
    const isOnScrollbar = event.nativeEvent.offsetX >= event.currentTarget.clientWidth;
    if (event.target !== event.currentTarget || isOnScrollbar) return;
    event.preventDefault();
    chapter?.editor.commands.focus('end', { scrollIntoView: false });
  };

  return (
    <ChapterContextValue value={context}>
      {context && <Toolbar />}
      {context && <Hosted parts={hostedParts.bars} props={{}} />}
      {context && <ChapterBanners />}
      <main className="writing">
        {context && <SidePanel />}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a press beside the page only moves the cursor */}
        <div className="desk" onMouseDown={pressDesk}>
          <ChapterSheet
            key={props.chapterId}
            {...props}
            onOpen={(chapter) => setOpened({ chapter, props })}
            onCounts={counts.take}
          />
          {props.rail}
        </div>
      </main>
      {context && <StatusBar />}
      {context && <Hosted parts={hostedParts.layers} props={{}} />}
    </ChapterContextValue>
  );
}

type Handle = ChapterEditorHandle | null;

/** What of the page has the focus. */
function fieldOfPage(): HTMLElement | undefined {
  const field = document.activeElement;
  return field instanceof HTMLElement && field.closest('.sheet') ? field : undefined;
}

/** There is nothing to hold before the chapter is open. */
const handleOf = (chapter: OpenChapter | undefined): Handle =>
  chapter
    ? {
        flush: () => chapter.saving.flush(),
        leaveField: () => fieldOfPage()?.blur(),
        isInText: () => chapter.editor.view.hasFocus(),
        isWrittenOn: () => fieldOfPage() !== undefined,
        goOn: () => chapter.editor.view.focus(),
        externalUpdate: (md, options) => chapter.saving.applyExternalChange(md, options),
        isDirty: () => chapter.saving.isDirty(),
        editor: chapter.editor,
      }
    : null;
