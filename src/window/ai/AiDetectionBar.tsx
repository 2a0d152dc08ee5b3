import { useSyncExternalStore } from 'react';
import { useChapter } from '../editor/chapterContext.ts';
import { pressedByKey } from '../editor/sidePanel/goOnBeside.ts';
import { Select } from '../kit/Field.tsx';
import { timeAgo } from '../kit/timeAgo.ts';
import { BarButton } from './BarButton.tsx';
import { checkTooltipText, gradeOf, percentText } from './detection/checkTexts.ts';
import { detectionTool } from './detection/detectionTool.ts';
import { editorRuns } from './review/editorRuns.ts';
import { type DetectorChoice, useAi } from './useAi.ts';

const NEEDS_KEY = 'AI checks need an API key.';
const SCOPES = [
  ['selection', 'Selection'],
  ['chapter', 'Whole chapter'],
] as const;

export function useDetection() {
  const detection = useChapter().toolOf(detectionTool);
  return { detection, ...useSyncExternalStore(detection.subscribe, detection.getView) };
}

function useIsChecking(): boolean {
  const { bookId, chapterId } = useChapter();
  return useSyncExternalStore(editorRuns.subscribe, () => editorRuns.isChecked(bookId, chapterId));
}

/** Has a detector check the text for AI writing. */
export function AiDetectionBar({ isCompact = false }: { isCompact?: boolean }) {
  const { detector, openSettings } = useAi();
  return (
    <>
      <span className="caption">AI detection</span>
      {detector ? (
        <CheckTools detector={detector} />
      ) : (
        <>
          {!isCompact && <span className="small cut">{NEEDS_KEY}</span>}
          <BarButton
            icon="gear"
            title={`${NEEDS_KEY} Add one in Settings → AI detectors.`}
            onClick={() => openSettings('detectors')}
          >
            Set up…
          </BarButton>
        </>
      )}
      <ReportAndLastCheck />
    </>
  );
}

function CheckTools({ detector }: { detector: DetectorChoice }) {
  const { detectors, settings, save } = useAi();
  const { detection } = useDetection();
  const isChecking = useIsChecking();
  const scope = settings.aiDetectScope === 'selection' ? 'selection' : 'chapter';
  const isAlone = detectors.length === 1;
  return (
    <>
      <Select
        className="btn quiet small"
        aria-label="AI detector"
        title={isAlone ? 'Only one detector is set up' : 'AI detector'}
        disabled={isAlone}
        value={detector.id}
        options={detectors}
        onChange={(aiDetector) => save({ aiDetector })}
      />
      <fieldset className="choice small" aria-label="What to check" title="What to check">
        {SCOPES.map(([id, label]) => (
          <button key={id} type="button" aria-pressed={scope === id} onClick={() => save({ aiDetectScope: id })}>
            {label}
          </button>
        ))}
      </fieldset>
      <BarButton
        icon="shield"
        isBusy={isChecking}
        title={`Check ${scope === 'selection' ? 'the selected text' : 'the whole chapter'} with ${detector.label}`}
        onClick={() => void detection.runAiCheck(detector, scope)}
      >
        {isChecking ? 'Checking…' : 'AI check'}
      </BarButton>
    </>
  );
}

/** What needs no key: a report from the website, and what the last check has found. */
export function ReportAndLastCheck() {
  const { detection, lastCheck, count } = useDetection();
  const isChecking = useIsChecking();
  return (
    <>
      <BarButton
        icon="upload"
        disabled={isChecking}
        title="Check the chapter on the Pangram website, then import the report saved as PDF"
        onClick={detection.startImport}
      >
        <span className="can-fold">Import Pangram report</span>
      </BarButton>
      <span className="gap" />
      {lastCheck && (
        <span className={`caption cut last-check ${gradeOf(lastCheck)}`} title={checkTooltipText(lastCheck)}>
          <span className="can-fold">Last check: </span>
          <b>{percentText(lastCheck.aiPercent)} AI</b>
          {` · ${lastCheck.detectorName}${lastCheck.scope === 'selection' ? ' · selection' : ''} · ${timeAgo(lastCheck.date)}`}
        </span>
      )}
      {count > 0 && (
        <button
          type="button"
          className="btn quiet small"
          title="Remove the detection highlights for good"
          onClick={(event) => {
            pressedByKey(event)?.parentElement?.querySelector('button')?.focus(); // this one goes away
            detection.clearDetections();
          }}
        >
          <i className="swatch pg-ai" />
          Clear detections ({count})
        </button>
      )}
    </>
  );
}
