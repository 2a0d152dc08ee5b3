import type { Answer, Request } from './answer.ts';
import { refusal } from './answer.ts';

/** The fields that a provider's documentation names, as far as the program could send them. */
const FIELDS: Record<string, string[]> = {
  openai: ['model', 'messages', 'max_completion_tokens', 'stream'],
  xai: ['model', 'messages', 'max_tokens', 'max_completion_tokens', 'stream'],
  openrouter: ['model', 'messages', 'max_tokens', 'max_completion_tokens', 'stream'],
  deepseek: ['model', 'messages', 'max_tokens', 'stream'],
  google: ['contents', 'systemInstruction', 'generationConfig'],
  anthropic: ['model', 'messages', 'system', 'max_tokens', 'stream'],
};

const DEEPSEEK_LONGEST = 8192;

/** What a provider refuses in a question to a model; nothing when it takes it. */
export function refusedQuestion(request: Request): Answer | undefined {
  const { service, path, headers, body } = request;
  const refuse = (message: string) => refusal(request, 400, message);
  const unknown = Object.keys(body ?? {}).find((field) => !FIELDS[service]?.includes(field));
  if (unknown) return refuse(`Unknown name "${unknown}": Cannot find field.`);
  if (!headers['content-type']?.startsWith('application/json')) return refusal(request, 415, 'Send JSON.');
  if (service === 'anthropic' && !headers['anthropic-version']) return refuse('anthropic-version: header is required');
  if (service === 'anthropic' && !body.max_tokens) return refuse('max_tokens: Field required');
  if (service === 'deepseek' && !(body.max_tokens <= DEEPSEEK_LONGEST))
    return refuse(`Invalid max_tokens value, the valid range of max_tokens is [1, ${DEEPSEEK_LONGEST}]`);
  if (service === 'google' ? !/\/models\/[^/]+:/.test(path) : !body.model) return refuse('you must provide a model');
  return undefined;
}
