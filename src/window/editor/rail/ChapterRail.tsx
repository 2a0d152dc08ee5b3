import { useCallback, useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import type { BodyEntry, Section } from '../../../shared/book/types.ts';
import { countOf, formatCount } from '../../app/format.ts';
import { DropdownMenu } from '../../kit/DropdownMenu.tsx';
import { useDialogs } from '../../kit/dialogService.ts';
import { Icon } from '../../kit/Icon.tsx';
import { useToast } from '../../kit/toast.ts';
import type { BookSession } from '../bookSession.ts';
import type { BookView } from '../bookView.ts';
import { ChapterRow } from './ChapterRow.tsx';
import { PartRow } from './PartRow.tsx';
import { RailImages } from './RailImages.tsx';
import { RailActions } from './railActions.ts';
import { showInRail } from './railKeys.ts';
import { addMenu } from './railMenus.ts';
import { usePopOver } from './usePopOver.ts';
import { useRailFocus } from './useRailFocus.ts';

interface ChapterRailProps {
  session: BookSession;
  view: BookView;
}

/** The book's table of contents beside the page. In a narrow window it is folded and opens over the page. */
export function ChapterRail({ session, view }: ChapterRailProps) {
  const dialogs = useDialogs();
  const toast = useToast();
  const actions = useMemo(() => new RailActions(session, dialogs, toast), [session, dialogs, toast]);
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  const rail = useRef<HTMLElement>(null);
  const toggle = useRef<HTMLButtonElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const chapterId = view.chapter?.id;
  const popOver = usePopOver({ rail, toggle, body }, chapterId);
  const { noteKeyboardPick, ...keys } = useRailFocus({ toggle, body }, chapterId);

  useEffect(() => {
    // In the frame that shows the chapter, so that the page is laid out once.
    const frame = requestAnimationFrame(() => showInRail(body.current?.querySelector('.current')));
    return () => cancelAnimationFrame(frame);
  }, [chapterId]);

  const comments = useSyncExternalStore(session.comments.subscribe, session.comments.getView);
  const fold = useCallback(
    (id: string) =>
      setFolded((now) => {
        const next = new Set(now);
        if (!next.delete(id)) next.add(id);
        return next;
      }),
    [],
  );

  const { book, labels, places } = view;
  if (!book) return null;
  const { front, body: main, back } = book.manifest;

  const entry = (item: BodyEntry) => {
    if (item.type === 'part') {
      const isFolded = folded.has(item.id);
      return (
        <div key={item.id} className="rail-group">
          <PartRow part={item} label={labels.get(item.id)} actions={actions} isFolded={isFolded} onFold={fold} />
          {!isFolded && (item.chapters.length ? item.chapters.map(entry) : <p className="rail-note">Empty part</p>)}
        </div>
      );
    }
    return (
      <ChapterRow
        key={item.id}
        chapter={item}
        label={labels.get(item.id)}
        actions={actions}
        isCurrent={item.id === chapterId}
        isMissing={book.missing.includes(item.id)}
        openComments={comments.open.get(item.id) ?? 0}
        onKeyboardPick={noteKeyboardPick}
      />
    );
  };
  const head = (section: Section, title: string) => (
    <div className="rail-head" data-rail-row>
      <h2>{title}</h2>
      <DropdownMenu className="" title={`Add to ${title.toLowerCase()}`} items={() => addMenu(section, actions)}>
        <Icon name="plus" size={13} />
      </DropdownMenu>
    </div>
  );

  return (
    <nav ref={rail} className="rail" aria-label="Chapters">
      <button
        ref={toggle}
        type="button"
        className="rail-toggle"
        title={popOver.isOpen ? 'Hide the chapters' : 'Show the chapters'}
        aria-expanded={popOver.isOpen}
        aria-controls="rail-body"
        onClick={popOver.toggle}
      >
        <Icon name="list" />
        <span>Chapters</span>
      </button>
      <div ref={body} id="rail-body" className="rail-body" {...keys}>
        {head('front', 'Front')}
        {front.map(entry)}
        {head('body', 'Chapters')}
        {main.map(entry)}
        <button type="button" className="rail-add" data-rail-row onClick={() => session.addChapter('body')}>
          <Icon name="plus" size={14} />
          Chapter
        </button>
        {head('back', 'Back')}
        {back.map(entry)}
        <RailImages session={session} view={view} onPick={popOver.close} />
        <p className="rail-foot">
          {countOf(places.filter(({ section }) => section === 'body').length, 'chapter')} ·{' '}
          <BookWords session={session} />
        </p>
      </div>
    </nav>
  );
}

/** Counts along while the writer types; nothing else of the rail is drawn for it. */
function BookWords({ session }: { session: BookSession }) {
  const words = useSyncExternalStore(session.subscribe, session.bookWords);
  return (
    <span>
      <b>{formatCount(words)}</b> {words === 1 ? 'word' : 'words'}
    </span>
  );
}
