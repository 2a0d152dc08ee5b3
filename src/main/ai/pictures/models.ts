import { IMAGE_PROVIDERS, type ImageProvider, PREFERRED_IMAGE_MODELS } from '../../../shared/ai/imageModels.ts';
import type { AiModel, AiResult } from '../../../shared/ai/types.ts';
import { listOf, recordOf, textOf } from '../../../shared/book/values.ts';
import { AiError, errorResult, fetchJson, googleModels, hostOf, keyHeaders, nameOf } from '../client/index.ts';

export const makesPictures = (provider: string): provider is ImageProvider =>
  IMAGE_PROVIDERS.some((id) => id === provider);

export const noKey = (provider: string): AiError =>
  new AiError('auth', `No API key is set for ${nameOf(provider)}. Add one in Settings → AI providers.`);

const versionOf = (id: string): number[] => (id.match(/\d+(?:\.\d+)?/g) ?? []).map(Number);

/** Puts the newer of two models first, by the numbers in their ids. */
function byVersion(a: string, b: string): number {
  const [versionA, versionB] = [versionOf(a), versionOf(b)];
  for (let at = 0; at < Math.max(versionA.length, versionB.length); at++) {
    const difference = (versionB[at] ?? -1) - (versionA[at] ?? -1);
    if (difference) return difference;
  }
  return a < b ? -1 : Number(a > b);
}

/** The model to begin with among those of a key; empty for none. */
export function pickPictureModel(provider: ImageProvider, ids: string[]): string {
  const newest = ids.toSorted(byVersion);
  return (
    PREFERRED_IMAGE_MODELS[provider].find((id) => ids.includes(id)) ??
    newest.find((id) => !/mini|lite|preview|exp|latest/i.test(id)) ??
    newest[0] ??
    ''
  );
}

type Get = (path: string) => Promise<Record<string, unknown>>;

const idsOf = (list: unknown): string[] =>
  listOf(list)
    .map((model) => textOf(recordOf(model).id))
    .filter(Boolean);
const named = (id: string): AiModel => ({ id, name: id });

const LISTS: Record<ImageProvider, (get: Get) => Promise<AiModel[]>> = {
  async openai(get) {
    const ids = idsOf((await get('/v1/models')).data);
    return ids.filter((id) => /^(?:gpt|chatgpt)-image/.test(id)).map(named);
  },
  async google(get) {
    return (await googleModels(get)).map(recordOf).flatMap((model) => {
      const id = textOf(model.name).replace(/^models\//, '');
      const makesImages = /image|nano-banana/i.test(id) && !/imagen/i.test(id);
      const isOffered = makesImages && listOf(model.supportedGenerationMethods).includes('generateContent');
      return isOffered ? { id, name: textOf(model.displayName) || id } : [];
    });
  },
  async xai(get) {
    const own = await get('/v1/image-generation-models').catch((error) => {
      if (error instanceof AiError && error.kind === 'not_found') return null;
      throw error;
    });
    if (own) return idsOf(own.models ?? own.data).map(named);
    const ids = idsOf((await get('/v1/models')).data);
    return ids.filter((id) => /imag/i.test(id)).map(named);
  },
};

/** The models of a key that make pictures, the newest first. It never fails. */
export async function listPictureModels(
  provider: string,
  apiKey: string,
  signal?: AbortSignal,
  timeoutMs = 30_000,
): Promise<AiResult<{ models: AiModel[]; defaultModel: string }>> {
  try {
    const name = nameOf(provider);
    if (!makesPictures(provider))
      throw new AiError('bad_request', `${name} can't make pictures. Choose OpenAI, Google or xAI.`);
    if (!apiKey.trim()) throw noKey(provider);
    const headers = keyHeaders(provider, apiKey);
    const limits = { timeoutMs, ...(signal && { signal }) };
    const models = await LISTS[provider](async (path) =>
      recordOf(await fetchJson(provider, hostOf(provider) + path, { headers, ...limits })),
    );
    if (!models.length) throw new AiError('empty', `${name} lists no image models for this key.`);
    const ids = models.map(({ id }) => id);
    return {
      ok: true,
      models: models.toSorted((a, b) => byVersion(a.id, b.id)),
      defaultModel: pickPictureModel(provider, ids),
    };
  } catch (error) {
    return errorResult(error, provider);
  }
}
