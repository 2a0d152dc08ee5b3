import { type Answer, json, type Request, refusal } from './answer.ts';

const openAiList = (...ids: string[]) => ({
  object: 'list',
  data: ids.map((id) => ({ id, object: 'model', created: 1_780_000_000, owned_by: 'system' })),
});

const gemini = (id: string, displayName: string, ...methods: string[]) => ({
  name: `models/${id}`,
  displayName,
  supportedGenerationMethods: methods,
});

const GOOGLE_PAGES: Record<string, object> = {
  '': {
    models: [
      gemini('gemini-3.5-flash-lite', 'Gemini 3.5 Flash-Lite', 'generateContent', 'countTokens'),
      gemini('gemini-embedding-001', 'Gemini Embedding', 'embedContent'),
    ],
    nextPageToken: 'a/b+c',
  },
  'a/b+c': {
    models: [
      gemini('gemini-3.5-flash-image', 'Gemini Image', 'generateContent'),
      gemini('gemini-3-pro', 'Gemini 3 Pro', 'generateContent'),
    ],
  },
};

const claude = (id: string, display_name: string) => ({
  type: 'model',
  id,
  display_name,
  created_at: '2026-03-01T00:00:00Z',
});

/** Model lists and what is left of accounts, by service and path. */
const LISTS: Record<string, (query: URLSearchParams) => object | undefined> = {
  'openai /v1/models': () =>
    openAiList('gpt-5.4-mini-2026-03-17', 'gpt-5.4-mini', 'gpt-5-mini', 'o4', 'gpt-image-1', 'whisper-1', 'gpt-5.4'),
  'xai /v1/models': () => openAiList('grok-4.3', 'grok-imagine-image', 'grok-4-fast'),
  'xai /v1/image-generation-models': () => ({
    models: [{ id: 'grok-imagine-image', version: '1.0', output_modalities: ['image'] }],
  }),
  'deepseek /models': () => openAiList('deepseek-v4-pro', 'deepseek-v4-flash'),
  'deepseek /user/balance': () => ({
    is_available: true,
    balance_infos: [{ currency: 'USD', total_balance: '12.40', granted_balance: '0.00', topped_up_balance: '12.40' }],
  }),
  'google /v1beta/models': (query) => GOOGLE_PAGES[query.get('pageToken') ?? ''],
  'openrouter /api/v1/key': () => ({ data: { label: 'sk-or…', limit: 10, limit_remaining: 0, usage: 10 } }),
  'openrouter /api/v1/models': () => ({
    data: [
      { id: 'google/gemini-3.5-flash-lite', name: 'Flash-Lite', architecture: { output_modalities: ['text'] } },
      { id: 'anthropic/claude-haiku-4.5', name: 'Claude Haiku 4.5', architecture: { output_modalities: ['text'] } },
      { id: 'a/painter', name: 'Painter', architecture: { output_modalities: ['image'] } },
    ],
  }),
  'anthropic /v1/models': (query) =>
    query.get('after_id')
      ? { data: [claude('claude-haiku-4-5', 'Claude Haiku 4.5')], has_more: false, last_id: 'claude-haiku-4-5' }
      : { data: [claude('claude-opus-5', 'Claude Opus 5')], has_more: true, last_id: 'claude-opus-5' },
};

export function listFor(request: Request): Answer | undefined {
  const { service, method, path } = request;
  if (method !== 'GET') return undefined;
  const { pathname, searchParams } = new URL(path, 'http://service');
  const list = LISTS[`${service} ${pathname}`];
  if (!list) return undefined;
  const found = list(searchParams);
  return found ? json(found) : refusal(request, 400, 'Page token is not valid.');
}
