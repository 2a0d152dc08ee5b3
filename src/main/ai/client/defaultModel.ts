import type { ProviderId } from '../../../shared/ai/types.ts';
import { PROVIDERS } from '../providers.ts';

const DATE = /-(\d{8}|\d{4}-\d{2}-\d{2})$/;

const isSnapshot = (id: string) => DATE.test(id) || /-\d{3,4}$/.test(id);
const isPreview = (id: string) => /preview|exp|experimental|beta/i.test(id);

/** The numbers of a model's version; larger ones are dates. */
const versionKey = (id: string): number[] =>
  (id.replace(DATE, '').match(/\d+/g) ?? []).map(Number).filter((number) => number < 1000);

function compareVersions(a: string, b: string): number {
  const [keyA, keyB] = [versionKey(a), versionKey(b)];
  const differing = Array.from(
    { length: Math.max(keyA.length, keyB.length) },
    (_, i) => (keyA[i] ?? -1) - (keyB[i] ?? -1),
  );
  return differing.find(Boolean) ?? 0;
}

/** The newest of a family, one that will stay if there is any. */
function best(candidates: string[]): string | undefined {
  const stable = candidates.filter((id) => !isPreview(id));
  const lasting = stable.filter((id) => !isSnapshot(id));
  const pool = [lasting, stable, candidates].find(({ length }) => length) ?? [];
  return pool.toSorted((a, b) => compareVersions(b, a))[0];
}

type Family = (id: string) => boolean;

const matching =
  (wanted: RegExp, unwanted = /^$/): Family =>
  (id) =>
    wanted.test(id) && !unwanted.test(id);

const NO_TEXT = /code|image|vision|imagine/i;

/** Each provider's general models of small price, the ones to take first in front. */
const FAMILIES: Record<ProviderId, Family[]> = {
  anthropic: [matching(/haiku/i)],
  openai: [matching(/^gpt-[\d.]+-mini$/), matching(/^gpt-.*-mini/)],
  google: [matching(/^gemini-[\d.]+-flash-lite$/), matching(/flash-lite/), matching(/flash/)],
  xai: [matching(/fast|mini/i, NO_TEXT), matching(/^grok/, NO_TEXT)],
  deepseek: [matching(/flash|chat|lite/i, /reason/i), () => true],
  openrouter: [
    matching(/^anthropic\/claude-(haiku|[\d.-]+-haiku)/, /:free$/),
    matching(/^google\/gemini-[\d.]+-flash-lite$/),
    matching(/^openai\/gpt-[\d.]+-mini$/),
  ],
};

/** The newest stable model of a provider's cheapest general family. */
export function pickDefaultModel(provider: ProviderId, ids: string[]): string {
  const { fallbackModel } = PROVIDERS[provider];
  for (const family of FAMILIES[provider]) {
    const pick = best(ids.filter(family));
    if (pick) return pick;
  }
  return ids.includes(fallbackModel) ? fallbackModel : (ids[0] ?? fallbackModel);
}
