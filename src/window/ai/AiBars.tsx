import './ai.css';
import { AiDetectionBar, ReportAndLastCheck } from './AiDetectionBar.tsx';
import { AiToolsBar, featureNames } from './AiToolsBar.tsx';
import { BarButton } from './BarButton.tsx';
import { needsKeyText } from './providerInUse.ts';
import { useAi } from './useAi.ts';

/** The rows of AI tools under the toolbar. What is not set up yet takes as little room as it can. */
export function AiBars() {
  const { showsTools, showsDetection, provider, detector, offers, openSettings } = useAi();
  const showsBoth = showsTools && showsDetection;
  if (showsBoth && !provider.ready && !detector) {
    const note = needsKeyText([...featureNames(offers), 'AI checks']);
    return (
      <div className="tools ai-bar" role="toolbar" aria-label="AI">
        <span className="caption">AI</span>
        <span className="small cut">{note}</span>
        <BarButton icon="gear" title={`${note} Add one in Settings → AI providers.`} onClick={() => openSettings('ai')}>
          Set up AI…
        </BarButton>
        <ReportAndLastCheck />
      </div>
    );
  }
  if (showsBoth && provider.ready !== Boolean(detector))
    return (
      <div className="tools ai-bar" role="toolbar" aria-label="AI tools and AI detection">
        <AiToolsBar isCompact />
        <hr />
        <AiDetectionBar isCompact />
      </div>
    );
  return (
    <>
      {showsTools && (
        <div className="tools ai-bar" role="toolbar" aria-label="AI tools">
          <AiToolsBar />
        </div>
      )}
      {showsDetection && (
        <div className="tools ai-bar" role="toolbar" aria-label="AI detection">
          <AiDetectionBar />
        </div>
      )}
    </>
  );
}
