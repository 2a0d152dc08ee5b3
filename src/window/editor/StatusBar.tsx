import { useSyncExternalStore } from 'react';
import { countOf, formatCount } from '../app/format.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useChapter } from './chapterContext.ts';
import { Hosted } from './Hosted.tsx';
import { hostedParts } from './hostedParts.ts';
import type { SavingView } from './saving/savingTypes.ts';

const { textStatus, textJudgement } = hostedParts;

/** The line below the page: how long the text is, and whether it is on disk. */
export function StatusBar() {
  return (
    <footer className="status">
      <ChapterCounts />
      <Hosted parts={textStatus} props={{}} />
      <span className="gap" />
      <Hosted parts={textJudgement} props={{}} />
      <BookCount />
      <SaveStatus />
    </footer>
  );
}

// Each is drawn by itself: counts change whenever the writer pauses.

function ChapterCounts() {
  const { counts } = useChapter();
  const { words, chars, selWords, selChars } = useSyncExternalStore(counts.subscribe, counts.getView);
  return (
    <>
      <span>
        <b>{formatCount(words)}</b> {words === 1 ? 'word' : 'words'} · {countOf(chars, 'character')}
      </span>
      {selWords > 0 && (
        <span>
          Selection: {countOf(selWords, 'word')} · {countOf(selChars, 'character')}
        </span>
      )}
    </>
  );
}

/** A chapter is counted a moment after it was opened. The book is as long as before until then. */
function BookCount() {
  const { counts, otherWords, session, chapterId } = useChapter();
  const counted = useSyncExternalStore(counts.subscribe, counts.getView);
  const words = counted.chapterId === chapterId ? counted.words : session.wordsOf(chapterId);
  return <span>Book: {countOf(otherWords + words, 'word')}</span>;
}

function SaveStatus() {
  const { saving, isFileMissing } = useChapter();
  const view = useSyncExternalStore(saving.subscribe, saving.getView);
  const isFailure = view.state in FAILURES || isFileMissing;
  return (
    // Of saving, only what goes wrong is read out: each pause would end in "Saved".
    <span className={`saved ${view.state}`} role="status" aria-live={isFailure ? undefined : 'off'}>
      {isFileMissing && view.state === 'saved' ? <FileMissing /> : <SaveState {...view} />}
    </span>
  );
}

const FileMissing = () => (
  <>
    <Icon name="alert" size={14} />
    The chapter’s file is missing
  </>
);

const FAILURES = {
  error: 'Save failed — retrying',
  removed: 'No longer in the book',
  conflict: 'Not saved: changed on disk',
};

function SaveState({ state, savedAt }: SavingView) {
  switch (state) {
    case 'saved':
      return (
        <>
          <Icon name="check" size={14} />
          {savedAt
            ? `Saved ${savedAt.toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' })}`
            : 'All changes saved'}
        </>
      );
    case 'dirty':
      return 'Unsaved changes';
    case 'saving':
      return (
        <>
          <Spinner size={12} />
          Saving…
        </>
      );
    default:
      return (
        <>
          <Icon name="alert" size={14} />
          {FAILURES[state]}
        </>
      );
  }
}
