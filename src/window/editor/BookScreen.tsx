import './book.css';
import { useEffect, useEffectEvent, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { textOf } from '../../shared/book/values.ts';
import { useApp } from '../app/context.ts';
import { registerFlush } from '../app/flush.ts';
import { notePlace } from '../app/place.ts';
import { ipcInvoke } from '../app/request.ts';
import { screens } from '../app/screens.ts';
import { useIpcEvent } from '../app/useIpcEvent.ts';
import { useKeptEdits } from '../app/useKeptEdits.ts';
import { isModalOpen } from '../kit/modals.ts';
import { Spinner } from '../kit/Spinner.tsx';
import { useToast } from '../kit/toast.ts';
import { atRest } from '../kit/unasked.ts';
import { BookBar, type BookDialog } from './BookBar.tsx';
import { BookSession } from './bookSession.ts';
import { ChapterEditor } from './ChapterEditor.tsx';
import { useWritingCast } from './cast/useWritingCast.ts';
import { DatesHint } from './DatesHint.tsx';
import { EmptyPage } from './EmptyPage.tsx';
import { figureInfo } from './pictures/figureInfo.ts';
import { takePrintedLines } from './printedLines.ts';
import { quietWhileTyping } from './quietWhileTyping.ts';
import { ChapterRail } from './rail/ChapterRail.tsx';
import { keepTryingLeftChapters } from './saving/leftChapters.ts';
import { typedAhead } from './typedAhead.ts';

keepTryingLeftChapters();

interface BookScreenProps {
  bookId: string;
  /** The chapter that another screen asked for; a new tick makes it a new request. */
  requested?: { chapterId: string; tick: number } | undefined;
}

/** One open book: its bar, its chapters, and the page of the one that is written on. */
export function BookScreen({ bookId, requested }: BookScreenProps) {
  const { goShelf, settings } = useApp();
  const toast = useToast();
  const [session] = useState(() => new BookSession({ bookId, request: ipcInvoke, toast, goShelf, typedAhead, atRest }));
  const view = useSyncExternalStore(session.subscribe, session.getView);
  const [dialog, setDialog] = useState<BookDialog>();
  useSession(session, requested);
  useKeptEdits(bookId);
  useWritingCast(session, view.isOpen);
  useEffect(() => takePrintedLines(settings.smartQuotes), [settings.smartQuotes]);

  useIpcEvent('book:changed', (change) => void session.takeChange(change, { isEditingDetails: dialog === 'details' }));
  useIpcEvent('menu:command', (command) => {
    if ((command === 'export' || command === 'details') && !isModalOpen()) setDialog(command);
  });

  const { book, chapter, places } = view;
  const chapterId = chapter?.id;
  useEffect(() => {
    if (chapterId) notePlace({ name: 'book', id: bookId, chapterId, tick: 0 });
  }, [bookId, chapterId]);
  const manifest = book?.manifest;
  const length = useMemo(
    () => places.reduce((sum, place) => sum + (book?.words[place.chapter.id] ?? 0), 0),
    [places, book?.words],
  );
  // Only with a new record: a few words more or less make no other page.
  const figures = useMemo(() => manifest && figureInfo(manifest, length), [manifest]);

  if (!book || !view.isOpen)
    return (
      <div className="boot" role="status">
        <Spinner size={22} />
        {view.isFetching && <p>Getting the latest version from Google Drive…</p>}
      </div>
    );

  const rail = <ChapterRail session={session} view={view} />;
  const { OpenElsewhereBanner } = screens;
  return (
    <div className="book" ref={quietWhileTyping}>
      <DatesHint session={session} view={view} isReviewing={dialog === 'dates'} onReview={() => setDialog('dates')} />
      <OpenElsewhereBanner info={view.elsewhere} onClose={session.dismissElsewhere} />
      <BookBar book={book} session={session} onDialog={setDialog} />
      {chapter ? (
        <ChapterEditor
          ref={session.holdEditor}
          session={session}
          bookId={bookId}
          chapterId={chapter.id}
          bookTitle={textOf(book.manifest.title)}
          initialMd={chapter.md}
          isFileMissing={book.missing.includes(chapter.id)}
          {...chapter.head}
          canRename
          onRename={(title) => session.rename(chapter.id, title)}
          autoFocus={chapter.focus}
          typed={chapter.typed}
          onFailed={session.chapterFailed}
          onTyping={session.typesOn}
          onWords={session.countWords}
          otherWords={length - (book.words[chapter.id] ?? 0)}
          onSaved={session.chapterSaved}
          figureInfo={figures}
          reveal={chapter.reveal}
          rail={rail}
        />
      ) : (
        <EmptyPage session={session} view={view} rail={rail} />
      )}
      <BookDialogs {...{ bookId, session, dialog }} onClose={() => setDialog(undefined)} />
    </div>
  );
}

/** Keeps the book open as long as its screen is shown. */
function useSession(session: BookSession, requested: BookScreenProps['requested']): void {
  const handled = useRef(requested?.tick);
  const open = useEffectEvent(() => void session.open(requested?.chapterId));
  useEffect(() => {
    open();
    const stopFlushing = registerFlush(session.flushBook);
    return () => {
      stopFlushing();
      session.leave();
    };
  }, [session]);
  useEffect(() => {
    if (!requested || requested.tick === handled.current) return;
    handled.current = requested.tick;
    void session.requestChapter(requested.chapterId);
  }, [session, requested]);
}

interface BookDialogsProps {
  bookId: string;
  session: BookSession;
  dialog: BookDialog | undefined;
  onClose: () => void;
}

function BookDialogs({ bookId, session, dialog, onClose }: BookDialogsProps) {
  const { BookDetailsDialog, ExportDialog, SceneBreaksDialog, DiaryDatesDialog } = screens;
  const fixUp = { bookId, onClose, beforeScan: session.flushEditor, afterChange: () => session.reload() };
  switch (dialog) {
    case 'details':
      return <BookDetailsDialog bookId={bookId} onClose={onClose} onSaved={() => session.reload()} />;
    case 'export':
      return <ExportDialog bookId={bookId} onClose={onClose} beforeExport={session.flushEditor} />;
    case 'sceneBreaks':
      return <SceneBreaksDialog {...fixUp} />;
    case 'dates':
      return <DiaryDatesDialog {...fixUp} />;
    default:
      return null;
  }
}
