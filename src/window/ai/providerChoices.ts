import type { ProviderChoice } from '../../shared/ai/types.ts';
import type { SettingsBundle } from '../../shared/settings/types.ts';

/** The providers as every tool offers them. Only Settings reads the keys themselves. */
export const providerChoices = ({
  settings,
  providers,
  providerIds,
}: Pick<SettingsBundle, 'settings' | 'providers' | 'providerIds'>): ProviderChoice[] =>
  providerIds.map((id) => {
    const { apiKey = '', model = '' } = settings.providers[id] ?? {};
    return { id, name: providers[id].name, ready: apiKey.trim() !== '', model };
  });
