import { useSyncExternalStore } from 'react';
import type { DetectorId } from '../../shared/ai/types.ts';
import { aiAllowed } from '../../shared/offline.ts';
import type { SettingsBundle } from '../../shared/settings/types.ts';
import { useApp } from '../app/context.ts';
import { useShowError } from '../app/useShowError.ts';
import { providerChoices } from './providerChoices.ts';
import { providerInUse, providerOverride } from './providerInUse.ts';

/** Which AI tools the writer has, and whom they ask. */
export function useAi() {
  const { bundle, settings, saveSettings, openSettings } = useApp();
  const override = useSyncExternalStore(providerOverride.subscribe, providerOverride.getView);
  const showError = useShowError();
  const isAllowed = aiAllowed(settings.offlineMode);
  const offers = {
    rephrase: isAllowed && !settings.hideRephrase,
    editor: isAllowed && !settings.hideAiEditor,
    detection: isAllowed && !settings.hideAiDetection,
  };
  const byDefault = settings.defaultProvider || settings.rephraseProvider;
  const providers = providerChoices(bundle);
  const detectors = detectorChoices(bundle);
  return {
    offers,
    showsTools: (offers.rephrase || offers.editor) && !settings.hideAiToolsBar,
    showsDetection: offers.detection && !settings.hideAiDetectionBar,
    providers,
    byDefault: bundle.providers[byDefault].name,
    provider: providerInUse(providers, byDefault, override),
    chooseProvider: (id: typeof byDefault) => providerOverride.chooseProvider(id, byDefault),
    detectors,
    /** Nothing when none is set up. */
    detector: detectors.find(({ id }) => id === settings.aiDetector) ?? detectors[0],
    settings,
    tones: bundle.tones,
    save: (changes: Parameters<typeof saveSettings>[0]) => void saveSettings(changes).catch(showError),
    openSettings,
  };
}

export interface DetectorChoice {
  id: DetectorId;
  label: string;
}

/** The detectors that the writer has set up. */
const detectorChoices = ({ settings, detectors, detectorIds }: SettingsBundle): DetectorChoice[] =>
  detectorIds
    .filter((id) => {
      const { apiKey, email } = settings.detectors[id] ?? {};
      return apiKey && (email || !detectors[id].fields.includes('email'));
    })
    .map((id) => ({ id, label: detectors[id].name }));
