import type { AiResult, ProviderId, Rephrased, RephraseRequest } from '../../shared/ai/types.ts';
import { cleanOutput, isRefusal } from './cleanOutput.ts';
import { AiError, complete, errorResult } from './client/index.ts';
import { PROVIDERS } from './providers.ts';
import { TONES } from './tones.ts';

const SYSTEM_PROMPT = `You are an expert fiction line editor helping a novelist revise their own manuscript.
Rewrite the passage you are given in the requested tone.
Rules:
- Keep the same meaning, events, point of view, tense, character names and approximate length.
- Keep paragraph breaks (separate paragraphs with a blank line) and keep dialogue punctuation conventions consistent with the original (e.g. curly quotes).
- You may use Markdown *italics* and **bold** where the original uses emphasis; no other Markdown, no headings.
- Reply with the rewritten passage only: no preamble, no explanation, no quotation marks around it, no code fences.
- The surrounding context is for reference only; never rewrite or repeat it.`;

type Passage = Pick<RephraseRequest, 'text' | 'tone'> & Partial<Pick<RephraseRequest, 'before' | 'after'>>;

interface RephraseCall extends Passage {
  apiKey: string;
  /** Empty for the provider's own choice. */
  model: string;
  timeoutMs?: number;
  signal?: AbortSignal;
}

const USUAL_LIMIT = 90_000;

/** Puts a passage in other words. It never throws. */
export async function rephrase(provider: string, call: RephraseCall): Promise<AiResult<Rephrased>> {
  const { apiKey, text, timeoutMs = USUAL_LIMIT, signal } = call;
  try {
    if (!Object.hasOwn(PROVIDERS, provider)) throw new AiError('bad_request', 'Choose an AI provider first.');
    const { name, fallbackModel } = PROVIDERS[provider as ProviderId];
    if (!apiKey.trim()) throw new AiError('auth', `No API key is set for ${name}. Add one in Settings → AI Providers.`);
    if (!text.trim()) throw new AiError('bad_request', 'Select some text to rephrase first.');
    const model = call.model || fallbackModel;
    const prompt = buildRephrasePrompt(call);
    const answer = await complete(provider, {
      ...prompt,
      apiKey,
      model,
      timeoutMs,
      signal,
      task: 'rephrase this passage',
    });
    // In place of the whole passage, it would delete the rest.
    if (answer.cut)
      throw new AiError(
        'bad_request',
        `${name} could not finish a passage of this length. Select less text and try again.`,
      );
    if (isRefusal(answer.text, text)) throw new AiError('refusal', `${name} declined: ${answer.text.trim()}`);
    const suggestion = cleanOutput(answer.text, text, call);
    if (!suggestion)
      throw new AiError('empty', `${name} returned an empty response. Try again or pick a different model.`);
    return { ok: true, text: suggestion, model };
  } catch (error) {
    return errorResult(error, provider);
  }
}

export function buildRephrasePrompt({ text, tone, before = '', after = '' }: Passage): {
  system: string;
  user: string;
} {
  const { label, desc } = TONES.find(({ id }) => id === tone) ?? TONES[0];
  const context = (tag: string, words: string) => (words.trim() ? [`<${tag}>\n${words.trim()}\n</${tag}>`] : []);
  const pieces = [
    `Requested tone: ${label} — ${desc}`,
    ...context('context_before', before),
    `<passage>\n${text}\n</passage>`,
    ...context('context_after', after),
    'Rewrite only the text inside <passage>.',
  ];
  return { system: SYSTEM_PROMPT, user: pieces.join('\n\n') };
}
