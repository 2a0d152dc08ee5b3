import type { AiModel, AiResult, ModelList, ProviderId } from '../../../shared/ai/types.ts';
import { PROVIDERS } from '../providers.ts';
import { AiError, errorResult, nameOf } from './aiError.ts';
import { anthropicModels } from './anthropic.ts';
import { pickDefaultModel } from './defaultModel.ts';
import { fetchJson, type Json, keyHeaders } from './fetchJson.ts';
import { hostOf } from './hosts.ts';
import type { Limits } from './limit.ts';

type Credit = ModelList['credit'];
type Found = { models: AiModel[]; credit?: Credit };
type Get = (path: string) => Promise<Json>;

const OPENAI_TEXT = /^(gpt-|o\d|chatgpt-)/;
const OPENAI_OTHER =
  /(audio|realtime|tts|transcribe|whisper|dall-e|image|embedding|moderation|search|instruct|davinci|babbage|computer-use|codex|sora|diarize)/i;
const GOOGLE_OTHER = /(embedding|image|tts|live|audio|robotics|computer-use|native-audio)/i;
const XAI_OTHER = /(image|imagine|video|embed|vision-beta)/i;

const GOOGLE_MOST_PAGES = 10;

const listOf = (value: Json): Json[] => (Array.isArray(value) ? value.filter(Boolean) : []);
const idsOf = (reply: Json): string[] => listOf(reply?.data).map(({ id }) => String(id));
const named = (id: string): AiModel => ({ id, name: id });
const byId = (a: AiModel, b: AiModel) => a.id.localeCompare(b.id);

/** All that Google lists, which comes in pages. */
export async function googleModels(get: Get): Promise<Json[]> {
  const models: Json[] = [];
  let page = '';
  for (let count = 0; count < GOOGLE_MOST_PAGES; count++) {
    const reply = await get(`/v1beta/models?pageSize=1000${page && `&pageToken=${encodeURIComponent(page)}`}`);
    models.push(...listOf(reply?.models));
    page = reply?.nextPageToken ?? '';
    if (!page) break;
  }
  return models;
}

const LISTS: Record<Exclude<ProviderId, 'anthropic'>, (get: Get) => Promise<Found>> = {
  async openai(get) {
    const ids = idsOf(await get('/v1/models'));
    return {
      models: ids
        .filter((id) => OPENAI_TEXT.test(id) && !OPENAI_OTHER.test(id))
        .toSorted()
        .map(named),
    };
  },
  async google(get) {
    const texts = (await googleModels(get)).flatMap(({ name, displayName, supportedGenerationMethods }) => {
      const id = String(name).replace(/^models\//, '');
      const isText = listOf(supportedGenerationMethods).includes('generateContent');
      return isText && id.startsWith('gemini') && !GOOGLE_OTHER.test(id) ? { id, name: displayName || id } : [];
    });
    return { models: texts.toSorted(byId) };
  },
  async xai(get) {
    const ids = idsOf(await get('/v1/models'));
    return {
      models: ids
        .filter((id) => !XAI_OTHER.test(id))
        .toSorted()
        .map(named),
    };
  },
  async openrouter(get) {
    const { limit_remaining: remaining, limit = null } = Object((await get('/api/v1/key'))?.data);
    const texts = listOf((await get('/api/v1/models'))?.data).filter(({ architecture }) => {
      const output = architecture?.output_modalities;
      return !output || listOf(output).includes('text');
    });
    return {
      models: texts.map(({ id, name }) => ({ id: String(id), name: name || String(id) })).toSorted(byId),
      credit: typeof remaining === 'number' ? { remaining, limit } : null,
    };
  },
  async deepseek(get) {
    const models = idsOf(await get('/models')).map(named);
    const balance = await get('/user/balance').catch(() => null);
    if (!balance) return { models };
    const [first] = listOf(balance.balance_infos);
    const credit = {
      available: balance.is_available !== false,
      remaining: first ? Number(first.total_balance) : null,
      currency: first?.currency ?? '',
    };
    return { models, credit };
  },
};

/** The text models that a key can use, with the one to take first and what is left of the account's credit. */
export async function listModels(
  provider: string,
  apiKey: string,
  timeoutMs = 30_000,
  signal?: AbortSignal,
): Promise<AiResult<ModelList>> {
  try {
    if (!apiKey.trim()) throw new AiError('auth', 'No API key is set.');
    if (!Object.hasOwn(PROVIDERS, provider)) throw new AiError('bad_request', `Unknown provider ${provider}`);
    const id = provider as ProviderId;
    const { models, credit = null } = await find(id, apiKey, { timeoutMs, signal });
    if (!models.length) throw new AiError('empty', `${nameOf(provider)} returned no usable text models for this key.`);
    const ids = models.map((model) => model.id);
    return { ok: true, models, defaultModel: pickDefaultModel(id, ids), credit, warning: warningOf(provider, credit) };
  } catch (error) {
    return errorResult(error, provider);
  }
}

async function find(provider: ProviderId, apiKey: string, limits: Limits): Promise<Found> {
  if (provider === 'anthropic') return { models: await anthropicModels(apiKey, limits) };
  const headers = keyHeaders(provider, apiKey);
  return LISTS[provider]((path) => fetchJson(provider, hostOf(provider) + path, { headers, ...limits }));
}

function warningOf(provider: string, credit: Credit): string {
  const isEmpty = credit?.available === false || (typeof credit?.remaining === 'number' && credit.remaining <= 0);
  if (!isEmpty) return '';
  return `${nameOf(provider)} reports no remaining credit on this account. Requests will fail until you add credit.`;
}
