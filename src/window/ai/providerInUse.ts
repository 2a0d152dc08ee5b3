import type { ProviderChoice, ProviderId } from '../../shared/ai/types.ts';
import { Viewed } from '../kit/viewed.ts';

/** Whom the tools of the editor ask. */

interface Override {
  /** Picked in the bar of a chapter; it holds for all of them until the default in Settings is another one. */
  id?: ProviderId;
  basedOn?: ProviderId;
}

class ProviderOverride extends Viewed<Override> {
  chooseProvider(id: ProviderId, basedOn: ProviderId): void {
    this.show({ id, basedOn });
  }
}

export const providerOverride = new ProviderOverride({});

/** The provider wanted, if it has a key; else the next best. */
export function providerInUse(
  providers: readonly ProviderChoice[],
  byDefault: ProviderId,
  { id, basedOn }: Override,
): ProviderChoice {
  const find = (wanted: ProviderId | undefined) => providers.find((provider) => provider.id === wanted);
  const ready = [find(basedOn === byDefault ? id : undefined), find(byDefault), ...providers].find(
    (provider) => provider?.ready,
  );
  return ready ?? find(byDefault) ?? providers[0]!;
}

/** "Rephrase, the AI Editor and AI checks need an API key." */
export function needsKeyText(features: readonly string[]): string {
  const names = [features.slice(0, -1).join(', '), features.at(-1)].filter(Boolean).join(' and ');
  return `${names.charAt(0).toUpperCase()}${names.slice(1)} ${features.length > 1 ? 'need' : 'needs'} an API key.`;
}
