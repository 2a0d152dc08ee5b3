import { useEffect, useState, useSyncExternalStore } from 'react';
import type { ProviderChoice } from '../../../shared/ai/types.ts';
import type { CastList, RunEstimate } from '../../../shared/characters/answers.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { ModelPicker } from '../../ai/ModelPicker.tsx';
import { providerChoices } from '../../ai/providerChoices.ts';
import { useModelChoice } from '../../ai/useModelChoice.ts';
import { useApp } from '../../app/context.ts';
import { countOf } from '../../app/format.ts';
import { ipcInvoke } from '../../app/request.ts';
import { useIpcEvent } from '../../app/useIpcEvent.ts';
import { useShowError } from '../../app/useShowError.ts';
import { Check } from '../../kit/Check.tsx';
import { useDialogs } from '../../kit/dialogService.ts';
import { Spinner } from '../../kit/Spinner.tsx';
import { aboutCount, capitalised, entries } from '../counts.ts';
import { CastRun, isGoing, type Progress } from './castRun.ts';
import { leftOutText, progressText, readBeforeText, startLabel } from './runTexts.ts';

interface KeyRunPanelProps {
  scope: SetScope;
  set: CastList;
  /** Shows what the last run has made. */
  onReview: () => void;
}

/** The cast is read out of the chapters by a provider whose key the writer has. */
export function KeyRunPanel(props: KeyRunPanelProps) {
  const providers = providerChoices(useApp().bundle);
  if (providers.some(({ ready }) => ready)) return <RunPanel {...props} providers={providers} />;
  return (
    <p>
      Add an API key for an AI provider in Settings → AI providers first. Marrowleaf then sends your chapters to that
      provider with your key, reads what comes back, and writes the entries for you to review.
    </p>
  );
}

function RunPanel({ scope, set, onReview, providers }: KeyRunPanelProps & { providers: readonly ProviderChoice[] }) {
  const { settings } = useApp();
  const dialogs = useDialogs();
  const showError = useShowError();
  const choice = useModelChoice(providers, settings.defaultProvider || settings.rephraseProvider);
  const [run] = useState(() => {
    const here = set.books.filter(({ present }) => present).map(({ id }) => id);
    return new CastRun(scope, here, { request: ipcInvoke, dialogs, showError });
  });
  const { bookIds, estimate, isAsking, progress } = useSyncExternalStore(run.subscribe, run.getView);
  useIpcEvent('characters:run', run.hear);
  useEffect(() => {
    void run.ask();
    return run.leave;
  }, [run]);

  const isRunning = isGoing(progress);
  const { ready, name } = choice.provider;
  // What the run was for is there, and waits for the writer.
  const isFinished =
    estimate?.left === 0 && estimate.written > 0 && (progress?.phase === 'done' || estimate.written >= estimate.people);
  const review = estimate && estimate.written > 0 && (
    <button type="button" className={isFinished ? 'btn main' : 'btn'} onClick={onReview}>
      Review {entries(estimate.written)}
    </button>
  );
  const canStart = estimate && !isAsking && !estimate.busy && bookIds.length > 0 && ready;
  return (
    <>
      <p>
        Marrowleaf sends the chapters, one at a time, to the AI provider with your own key. It notes who is in each one,
        then writes an entry per person from those notes only. You check every entry before anything is saved.
      </p>
      <fieldset className="form" disabled={isRunning}>
        <ModelPicker providers={providers} choice={choice} />
      </fieldset>
      {set.books.length > 1 && (
        <fieldset className="stack" aria-label="Books to read">
          {set.books.map(({ id, title, present }) => (
            <Check
              key={id}
              checked={bookIds.includes(id)}
              disabled={!present || isRunning}
              onChange={(isOn) => run.tickBook(id, isOn)}
            >
              {title}
              {!present && ' (not on this computer)'}
            </Check>
          ))}
        </fieldset>
      )}
      {estimate ? (
        <div className="small">
          <WhatIsSent estimate={estimate} provider={name} books={bookIds.length} />
          {readBeforeText(estimate) && (
            <p className="muted">
              {readBeforeText(estimate)}{' '}
              <button type="button" className="link" disabled={isRunning} onClick={run.startOver}>
                Start over
              </button>
            </p>
          )}
          {set.characters.length > 0 && (
            <p className="muted">People already here only gain what is missing; their text never changes.</p>
          )}
        </div>
      ) : (
        isAsking && <Spinner />
      )}
      {progress && <HowItFares progress={progress} />}
      <div className="row">
        {isRunning ? (
          <button type="button" className="btn" disabled={progress?.isStopping} onClick={run.stop}>
            {progress?.isStopping && <Spinner />}
            Stop
          </button>
        ) : (
          <>
            {isFinished && review}
            <button
              type="button"
              className={isFinished ? 'btn' : 'btn main'}
              disabled={!canStart}
              onClick={() => run.start({ provider: choice.providerId, model: choice.model })}
            >
              {startLabel(estimate, name)}
            </button>
            {!isFinished && review}
          </>
        )}
      </div>
      {estimate?.busy && <p className="caption">Another set’s run is going. Wait for it to finish.</p>}
    </>
  );
}

interface WhatIsSentProps {
  estimate: RunEstimate;
  provider: string;
  /** How many are ticked. */
  books: number;
}

function WhatIsSent({ estimate: { chapters, left, words, tokens }, provider, books }: WhatIsSentProps) {
  if (!chapters) return null;
  if (!left)
    return (
      <p>
        Every chapter of {books > 1 ? 'these books' : 'this book'} has been read already: only the entries are written
        again where the notes changed.
      </p>
    );
  return (
    <p>
      <b>{capitalised(aboutCount(words))} words</b> in {countOf(left, 'chapter')} go to {provider} ({aboutCount(tokens)}{' '}
      tokens), then one short request per person found.
    </p>
  );
}

function HowItFares({ progress }: { progress: Progress }) {
  const { phase, done, total } = progress;
  const leftOut = leftOutText(progress);
  return (
    <div>
      {isGoing(progress) && (
        <progress value={total && Math.round((100 * done) / total)} max={100} aria-label="Building the cast" />
      )}
      <p className={phase === 'error' ? 'error' : 'small'} role={phase === 'error' ? 'alert' : 'status'}>
        {progressText(progress)}
      </p>
      {progress.isStopping && (
        <p className="caption" role="status">
          The run stops once the AI has answered the last request, which can take a few minutes. You can close this
          dialog meanwhile.
        </p>
      )}
      {leftOut && <p className="caption">{leftOut}</p>}
    </div>
  );
}
