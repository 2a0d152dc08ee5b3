import { useSyncExternalStore } from 'react';
import { useChapter } from '../editor/chapterContext.ts';
import { Select } from '../kit/Field.tsx';
import { BarButton } from './BarButton.tsx';
import { needsKeyText } from './providerInUse.ts';
import { rephraseTool } from './rephrase/rephraseTool.ts';
import { reviewTool } from './review/reviewTool.ts';
import { useAskForReview } from './review/useAskForReview.ts';
import { useAi } from './useAi.ts';

interface BarProps {
  /** Another bar shares the row: what is missing is said in a tooltip. */
  isCompact?: boolean;
}

/** The AI tools that need a provider, as they are called inside a sentence. */
export const featureNames = (offers: ReturnType<typeof useAi>['offers']): string[] =>
  [offers.rephrase && 'Rephrase', offers.editor && 'the AI Editor'].filter((name) => name !== false);

/** Who is asked, and what for. */
export function AiToolsBar({ isCompact = false }: BarProps) {
  const { offers, provider, providers, byDefault, chooseProvider, openSettings } = useAi();
  const features = featureNames(offers);
  if (!provider.ready) {
    const note = needsKeyText(features);
    return (
      <>
        <span className="caption">AI tools</span>
        {!isCompact && <span className="small cut">{note}</span>}
        <BarButton icon="gear" title={`${note} Add one in Settings → AI providers.`} onClick={() => openSettings('ai')}>
          Set up…
        </BarButton>
      </>
    );
  }
  return (
    <>
      <span className="caption">AI provider</span>
      <Select
        className="btn quiet small"
        aria-label="AI provider"
        title={`Used by ${features.join(' and ')} (default: ${byDefault})`}
        value={provider.id}
        options={providers.map(({ id, name, ready }) => ({ id, label: ready ? name : `${name} — no key` }))}
        onChange={chooseProvider}
      />
      {offers.rephrase && <RephraseTools />}
      {offers.editor && <ReviewButton />}
    </>
  );
}

function RephraseTools() {
  const { provider, settings, tones, save } = useAi();
  const rephrasing = useChapter().toolOf(rephraseTool);
  const { rephrase } = useSyncExternalStore(rephrasing.subscribe, rephrasing.getView);
  const tone = tones.find(({ id }) => id === settings.rephraseTone) ?? tones[0]!;
  return (
    <>
      <Select
        className="btn quiet small"
        aria-label="Tone"
        title="Tone for Rephrase"
        value={tone.id}
        options={tones}
        onChange={(rephraseTone) => save({ rephraseTone })}
      />
      <BarButton
        icon="sparkle"
        isBusy={rephrase?.status === 'loading'}
        title={`Rephrase the selection (${tone.label}) with ${provider.name}`}
        onClick={() => void rephrasing.runRephrase({ provider: provider.id, tone: tone.id })}
      >
        Rephrase
      </BarButton>
    </>
  );
}

function ReviewButton() {
  const review = useChapter().toolOf(reviewTool);
  const { run } = useSyncExternalStore(review.subscribe, review.getView);
  const ask = useAskForReview();
  return (
    <BarButton
      icon="pen"
      isBusy={run?.status === 'loading'}
      aria-pressed={run?.status === 'done'}
      title="Ask an AI provider to review this chapter as an editor"
      onClick={() => ask()}
    >
      AI Editor
    </BarButton>
  );
}
