import type { AiResult, ProviderId, Rephrased, RephraseRequest } from '../../shared/ai/types.ts';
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
    const suggestion = cleanOutput(answer.text, text);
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

/** A reply without what some models put around the passage in spite of all rules. */
export function cleanOutput(reply: string, original: string): string {
  const bare = reply
    .trim()
    .replace(/^```[a-z]*\n?/i, '')
    .replace(/\n?```$/, '')
    .trim()
    .replace(/^<passage>\s*/i, '')
    .replace(/(?<!\s)\s*<\/passage>$/i, '')
    .trim();
  const text = withoutIntroduction(bare, original);
  return isQuoted(text) && !/^["“]/.test(original.trim()) ? text.slice(1, -1).trim() : text;
}

const INTRODUCTION = /^(here['’]s\b|here is\b|sure[,!])/i;
const ABOUT_THE_TASK = /\b(version|passage|rewrite|rewritten|rephrased|rephrasing|revised|revision|edited|text)\b/i;

const firstWords = (text: string) => text.trim().toLowerCase().replaceAll('’', "'").split(/\s+/).slice(0, 2).join(' ');

/** Drops a first line such as "Here is the rewritten passage:", unless the passage itself begins like that. */
function withoutIntroduction(text: string, original: string): string {
  const end = text.indexOf('\n');
  const line = text.slice(0, Math.max(end, 0)).trim();
  const isIntroduction = INTRODUCTION.test(line) && (line.endsWith(':') || ABOUT_THE_TASK.test(line));
  return isIntroduction && firstWords(line) !== firstWords(original) ? text.slice(end).trim() : text;
}

/** Whether one pair of double quotes holds the whole text: in “Go,” he said. “Now.” the first pair ends early. */
function isQuoted(text: string): boolean {
  const inside = text.slice(1, -1);
  if (!/^["“].+["”]$/s.test(text) || inside.includes('"')) return false;
  let open = 0;
  for (const character of inside) {
    if (character === '“') open++;
    if (character === '”' && --open < 0) return false;
  }
  return open === 0;
}
