import type { ProviderId } from '../../../shared/ai/types.ts';
import { APP_NAME, COMPANY_URL } from '../../../shared/brand.ts';
import { AiError, classifyHttp, emptyReply, nameOf } from './aiError.ts';
import type { Ask, PdfPartResult } from './asking.ts';
import { errorInReply, fetchJson, type Json, keyHeaders } from './fetchJson.ts';
import { hostOf } from './hosts.ts';

type ChatProvider = Exclude<ProviderId, 'anthropic' | 'google'>;

const PATHS: Record<ChatProvider, string> = {
  openai: '/v1/chat/completions',
  xai: '/v1/chat/completions',
  openrouter: '/api/v1/chat/completions',
  deepseek: '/chat/completions',
};

const DEEPSEEK_LONGEST = 8192;

const lengthOf = (provider: ChatProvider, tokens: number) => {
  if (provider === 'openai') return { max_completion_tokens: tokens };
  return { max_tokens: provider === 'deepseek' ? Math.min(tokens, DEEPSEEK_LONGEST) : tokens };
};

/** The program's name for OpenRouter's statistics of its users. */
const OPENROUTER_HEADERS = { 'X-Title': APP_NAME, 'HTTP-Referer': COMPANY_URL };

/** Asks a provider that speaks chat completions. */
export async function askChat(provider: ChatProvider, ask: Ask): Promise<PdfPartResult> {
  const { apiKey, model, system, user, pdfBase64, maxTokens, timeoutMs, signal } = ask;
  const file = { filename: 'pages.pdf', file_data: `data:application/pdf;base64,${pdfBase64}` };
  const content = pdfBase64
    ? [
        { type: 'file', file },
        { type: 'text', text: user },
      ]
    : user;
  const messages = [
    { role: 'system', content: system },
    { role: 'user', content },
  ];
  const reply = await fetchJson(provider, hostOf(provider) + PATHS[provider], {
    method: 'POST',
    headers: { ...keyHeaders(provider, apiKey), ...(provider === 'openrouter' && OPENROUTER_HEADERS) },
    body: { model, messages, ...lengthOf(provider, maxTokens) },
    timeoutMs,
    signal,
  });
  return answerOf(provider, reply);
}

function answerOf(provider: ChatProvider, reply: Json): PdfPartResult {
  const name = nameOf(provider);
  const choice = reply?.choices?.[0];
  // Some send a failure with status 200, or begin to answer and fail then.
  const error = reply?.error || choice?.error;
  if (error) throw errorInReply(provider, error);
  if (!choice) throw emptyReply(provider);
  const { message, finish_reason: reason } = choice;
  if (message?.refusal) throw new AiError('refusal', `${name} declined: ${message.refusal}`);
  if (reason === 'content_filter')
    throw new AiError('refusal', `${name} blocked the response with its content filter.`);
  if (reason === 'error' || reason === 'insufficient_system_resource') throw classifyHttp(provider, 503, reason);
  return {
    text: [message?.content ?? '']
      .flat()
      .map((part) => (typeof part === 'string' ? part : (part?.text ?? '')))
      .join(''),
    usage: { input: reply.usage?.prompt_tokens || 0, output: reply.usage?.completion_tokens || 0 },
    cut: reason === 'length',
  };
}
