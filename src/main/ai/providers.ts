import type { ProviderId, ProviderInfo } from '../../shared/ai/types.ts';

/** The AI services that the writer can have a key of, in the order of every list. */
export const PROVIDERS: Record<ProviderId, ProviderInfo> = {
  anthropic: {
    name: 'Anthropic (Claude)',
    fallbackModel: 'claude-haiku-4-5',
    keyHint: 'sk-ant-…',
    console: 'https://console.anthropic.com/settings/keys',
  },
  openai: {
    name: 'OpenAI (ChatGPT)',
    fallbackModel: 'gpt-5.4-mini',
    keyHint: 'sk-…',
    console: 'https://platform.openai.com/api-keys',
  },
  google: {
    name: 'Google (Gemini)',
    fallbackModel: 'gemini-3.5-flash-lite',
    keyHint: 'AIza…',
    console: 'https://aistudio.google.com/apikey',
  },
  xai: {
    name: 'xAI (Grok)',
    fallbackModel: 'grok-4.3',
    keyHint: 'xai-…',
    console: 'https://console.x.ai',
  },
  openrouter: {
    name: 'OpenRouter',
    fallbackModel: 'anthropic/claude-haiku-4.5',
    keyHint: 'sk-or-…',
    console: 'https://openrouter.ai/settings/keys',
  },
  deepseek: {
    name: 'DeepSeek',
    fallbackModel: 'deepseek-v4-flash',
    keyHint: 'sk-…',
    console: 'https://platform.deepseek.com/api_keys',
  },
};
