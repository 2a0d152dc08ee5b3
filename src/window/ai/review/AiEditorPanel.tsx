import { useState, useSyncExternalStore } from 'react';
import { useApp } from '../../app/context.ts';
import { shortDateText } from '../../app/format.ts';
import { useWritingCast } from '../../editor/cast/useWritingCast.ts';
import { useChapter } from '../../editor/chapterContext.ts';
import { goOnBeside, pressedByKey } from '../../editor/sidePanel/goOnBeside.ts';
import { LongList } from '../../editor/sidePanel/LongList.tsx';
import { useDialogs } from '../../kit/dialogService.ts';
import { Icon } from '../../kit/Icon.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { FormattedText } from '../FormattedText.tsx';
import { useAi } from '../useAi.ts';
import type { DoneRun, LoadingRun } from './editorRuns.ts';
import { Facts } from './Facts.tsx';
import { FindingCard } from './FindingCard.tsx';
import { openFindings, reviewTool } from './reviewTool.ts';
import { useAskForReview } from './useAskForReview.ts';

const CARD_HEIGHT = 150;

/** What the AI Editor has to say of the open chapter. */
export function AiEditorPanel() {
  const review = useChapter().toolOf(reviewTool);
  const { run } = useSyncExternalStore(review.subscribe, review.getView);
  const ask = useAskForReview();
  if (run?.status === 'done') return <Review key={run.date} run={run} />;
  if (run) return <UnderWay run={run} />;
  return (
    <div className="empty">
      <Icon name="pen" size={22} />
      <h2>No AI Editor review for this chapter.</h2>
      <p>The review is kept here until you delete it or run a new one.</p>
      <button type="button" className="btn" onClick={() => ask()}>
        Review this chapter…
      </button>
    </div>
  );
}

const UnderWay = ({ run: { providerName, model } }: { run: LoadingRun }) => (
  <div className="waiting" role="status">
    <Spinner />
    <p>
      Reviewing with {[providerName, model].filter(Boolean).join(' · ')}… You can keep writing or switch chapters; the
      review is kept with this chapter.
    </p>
  </div>
);

function Review({ run }: { run: DoneRun }) {
  const { session, toolOf } = useChapter();
  const review = toolOf(reviewTool);
  const { live, activeId } = useSyncExternalStore(review.subscribe, review.getView);
  const { editorChecks } = useApp().bundle;
  const cast = useWritingCast(session, false);
  const [category, setCategory] = useState<string>();
  const [showsDone, setShowsDone] = useState(false);

  const open = openFindings(run);
  const done = run.issues.filter((issue) => !open.includes(issue));
  const counts = editorChecks
    .map(({ id, label }) => ({ id, label, count: open.filter((issue) => issue.category === id).length }))
    .filter(({ count }) => count > 0);
  const shown = counts.some(({ id }) => id === category) ? category : undefined;
  const cards = (issues: DoneRun['issues']) => (
    <LongList className="remarks" items={issues} idOf={({ id }) => id} itemHeight={CARD_HEIGHT} activeId={activeId}>
      {(issue) => (
        <FindingCard
          key={issue.id}
          review={review}
          issue={issue}
          label={editorChecks.find(({ id }) => id === issue.category)?.label ?? issue.category}
          person={cast?.byId.get(issue.character ?? '')?.name}
          isLive={live.has(issue.id)}
          isActive={activeId === issue.id}
        />
      )}
    </LongList>
  );
  return (
    <>
      <RunLine run={run} hasCast={!!cast?.characters.length} />
      {run.truncated && (
        <div className="banner warn">
          <Icon name="alert" />
          <p>The response was cut short; some findings may be missing.</p>
        </div>
      )}
      {run.review && <EditorialReview md={run.review} />}
      <fieldset className="chips" aria-label="Show">
        <button type="button" className="chip" aria-pressed={!shown} onClick={() => setCategory(undefined)}>
          All {open.length}
        </button>
        {counts.map(({ id, label, count }) => (
          <button
            key={id}
            type="button"
            className={`chip cat-${id}`}
            aria-pressed={shown === id}
            onClick={() => setCategory(id)}
          >
            <i className="dot" />
            {label} {count}
          </button>
        ))}
      </fieldset>
      {!open.length && !run.review && <p className="muted">No open findings.</p>}
      {open.length > 0 && cards(open.filter((issue) => !shown || issue.category === shown))}
      {done.length > 0 && (
        <Fold isOpen={showsDone} onChange={setShowsDone}>
          {showsDone ? 'Hide' : 'Show'} {done.length} resolved
        </Fold>
      )}
      {showsDone && cards(done)}
    </>
  );
}

interface FoldProps {
  isOpen: boolean;
  onChange: (isOpen: boolean) => void;
  children: React.ReactNode;
}

const Fold = ({ isOpen, onChange, children }: FoldProps) => (
  <button type="button" className="fold" aria-expanded={isOpen} onClick={() => onChange(!isOpen)}>
    <Icon name="chevronRight" size={14} />
    {children}
  </button>
);

function EditorialReview({ md }: { md: string }) {
  const [isOpen, setIsOpen] = useState(true);
  return (
    <section>
      <h2>
        <Fold isOpen={isOpen} onChange={setIsOpen}>
          Editorial review
        </Fold>
      </h2>
      {isOpen && (
        <div className="review">
          <FormattedText md={md} />
        </div>
      )}
    </section>
  );
}

/** Who has reviewed what and when, with the way to another review or to none. */
function RunLine({ run, hasCast }: { run: DoneRun; hasCast: boolean }) {
  const { openBook } = useApp();
  const { providers, provider } = useAi();
  const review = useChapter().toolOf(reviewTool);
  const dialogs = useDialogs();
  const runAgain = () => {
    const checks = run.checks.filter((id) => id !== 'characters' || hasCast);
    if (!checks.length) return;
    void review.runAiEditor({
      provider: providers.find(({ id }) => id === run.provider) ?? provider,
      model: run.model,
      checks,
      scope: run.scope,
      showChapter: (bookId, chapterId) => openBook(bookId, { chapterId }),
    });
  };
  const remove = async (button: HTMLElement | undefined) => {
    const isSure = await dialogs.confirm({
      title: 'Delete this AI Editor review?',
      message: 'The findings and the editorial review for this chapter will be removed. This cannot be undone.',
      confirmLabel: 'Delete review',
      danger: true,
    });
    if (!isSure) return;
    goOnBeside(button);
    review.deleteEditorRun();
  };
  const facts = [run.providerName, run.model, run.scope === 'selection' && 'selection', shortDateText(run.date)];
  return (
    <div className="run">
      <Facts className="caption" facts={facts} />
      <button
        type="button"
        className="icon-btn small"
        title="Run the review again (replaces this one)"
        aria-label="Run the review again"
        onClick={runAgain}
      >
        <Icon name="refresh" size={14} />
      </button>
      <button
        type="button"
        className="icon-btn small"
        title="Delete this review"
        aria-label="Delete this review"
        onClick={(event) => remove(pressedByKey(event))}
      >
        <Icon name="trash" size={14} />
      </button>
    </div>
  );
}
