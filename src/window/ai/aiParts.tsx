import { useEffect, useSyncExternalStore } from 'react';
import { aiAllowed } from '../../shared/offline.ts';
import { useApp } from '../app/context.ts';
import { later } from '../app/later.ts';
import { useWritingCast } from '../editor/cast/useWritingCast.ts';
import { useChapter } from '../editor/chapterContext.ts';
import type { PanelTab } from '../editor/sidePanel/panelTabs.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useDetection } from './AiDetectionBar.tsx';
import { BarButton } from './BarButton.tsx';
import { checkTooltipText, percentText } from './detection/checkTexts.ts';
import { rephraseTool } from './rephrase/rephraseTool.ts';
import { editorRuns } from './review/editorRuns.ts';
import { openFindings, reviewTool } from './review/reviewTool.ts';
import { useAi } from './useAi.ts';

/** What the AI tools add to the screen of a chapter, besides their bars. */

const TOOLS_BAR = 'the AI tools bar (AI provider, Rephrase, AI Editor)';
const DETECTION_BAR = 'the AI detection bar';

export function BarSwitches() {
  const { offers, showsTools, showsDetection, save } = useAi();
  return (
    <>
      {(offers.rephrase || offers.editor) && (
        <BarButton
          icon="sparkle"
          aria-pressed={showsTools}
          title={`${showsTools ? 'Hide' : 'Show'} ${TOOLS_BAR}`}
          onClick={() => save({ hideAiToolsBar: showsTools })}
        >
          AI tools
        </BarButton>
      )}
      {offers.detection && (
        <BarButton
          icon="shield"
          aria-pressed={showsDetection}
          title={`${showsDetection ? 'Hide' : 'Show'} ${DETECTION_BAR}`}
          onClick={() => save({ hideAiDetectionBar: showsDetection })}
        >
          AI detection
        </BarButton>
      )}
    </>
  );
}

export const reviewTab: PanelTab = {
  id: 'ai',
  icon: 'pen',
  label: 'AI Editor',
  showTitle: 'Show AI Editor feedback',
  marks: 'show-ai',
  useStatus() {
    const review = useChapter().toolOf(reviewTool);
    const status = useSyncExternalStore(review.subscribe, () => review.getView().run?.status);
    const count = useSyncExternalStore(review.subscribe, () => openFindings(review.getView().run).length);
    return { isOffered: useAi().offers.editor, count, isBusy: status === 'loading', hasNews: status !== undefined };
  },
  Body: later(async () => (await import('./review/AiEditorPanel.tsx')).AiEditorPanel),
};

/** What the colours over the text mean. */
export function DetectionLegend() {
  const { count, hasHuman } = useDetection();
  const isDrawn = aiAllowed(useApp().settings.offlineMode);
  if (!count || !isDrawn) return null;
  return (
    <span className="legend" title="Paler highlights: the detector is less sure (medium or low confidence)">
      <Swatch by="ai">AI-generated</Swatch>
      <Swatch by="assisted">AI-assisted</Swatch>
      {hasHuman && <Swatch by="human">Human-written</Swatch>}
    </span>
  );
}

const Swatch = ({ by, children }: { by: string; children: string }) => (
  <span>
    <i className={`swatch pg-${by}`} />
    {children}
  </span>
);

export function DetectionVerdict() {
  const { lastCheck } = useDetection();
  const { offers } = useAi();
  if (!lastCheck || !offers.detection) return null;
  return (
    <span title={checkTooltipText(lastCheck)}>
      AI: <b>{percentText(lastCheck.aiPercent)}</b>
    </span>
  );
}

/** Whether a chapter of the rail has a review, or is being read by an AI. */
export function ReviewMark({ bookId, chapterId }: { bookId: string; chapterId: string }) {
  const status = useSyncExternalStore(editorRuns.subscribe, () => editorRuns.editorRunStatus(bookId, chapterId));
  const isAllowed = aiAllowed(useApp().settings.offlineMode);
  if (!status || !isAllowed) return null;
  return status === 'loading' ? (
    <i title="AI review in progress">
      <Spinner size={12} />
    </i>
  ) : (
    <i title="AI Editor review available">
      <Icon name="pen" size={14} />
    </i>
  );
}

const RephraseDialog = later(async () => (await import('./rephrase/RephraseDialog.tsx')).RephraseDialog);
const UpdateEntryDialog = later(async () => (await import('../editor/cast/UpdateEntryDialog.tsx')).UpdateEntryDialog);
const AiEditorDialog = later(async () => (await import('./review/AiEditorDialog.tsx')).AiEditorDialog);
const PangramImportDialog = later(async () => (await import('./report/PangramImportDialog.tsx')).PangramImportDialog);

export function AiDialogs() {
  const { offers } = useAi();
  const { toolOf, session, chapterLabel = '' } = useChapter();
  const cast = useWritingCast(session, false);
  const { detection, isImporting } = useDetection();
  const rephrasing = toolOf(rephraseTool);
  const review = toolOf(reviewTool);
  const { rephrase } = useSyncExternalStore(rephrasing.subscribe, rephrasing.getView);
  const asking = useSyncExternalStore(review.subscribe, () => review.getView().asking);
  const updating = useSyncExternalStore(review.subscribe, () => review.getView().updating);
  // What was open when AI was switched off must not come up between the writer's keys when it is on again.
  useEffect(() => {
    if (!offers.rephrase) rephrasing.discard();
    if (!offers.editor) review.stopAsking();
    if (!offers.detection) detection.stopImport();
  }, [offers.rephrase, offers.editor, offers.detection, rephrasing, review, detection]);
  return (
    <>
      {rephrase && offers.rephrase && <RephraseDialog rephrasing={rephrasing} state={rephrase} />}
      {asking && offers.editor && <AiEditorDialog review={review} only={asking.only} />}
      {updating && cast && (
        <UpdateEntryDialog
          cast={cast}
          issue={updating}
          onClose={review.stopUpdating}
          onDone={() => review.finishEntryUpdate(updating)}
        />
      )}
      {isImporting && offers.detection && (
        <PangramImportDialog
          chapterLabel={chapterLabel}
          getText={detection.text}
          onImport={detection.importPangramReport}
          onClose={detection.stopImport}
        />
      )}
    </>
  );
}
