import type { ProviderId } from '../../../shared/ai/types.ts';
import { PDF_PROVIDERS } from '../../../shared/import/pdfConversion.ts';
import { PROVIDERS } from '../providers.ts';
import { AiError, nameOf } from './aiError.ts';
import { askAnthropic } from './anthropic.ts';
import type { Answer, Ask, PdfPartResult, PdfQuestion, Question } from './asking.ts';
import { askChat } from './chat.ts';
import { askGoogle } from './google.ts';

/**
 * Asks a model one question. A reply that was cut off at its length limit is no failure, nor is one without text. Whoever
 * calls sees to it that there is a key and a model. Fails with an `AiError`.
 */
export async function complete(provider: string, question: Question): Promise<Answer> {
  const { text, cut } = await ask(provider, { ...question, maxTokens: question.maxTokens ?? 16_000 });
  return { text, cut };
}

/** Has a model read pages of a PDF. Fails with an `AiError`. */
export async function convertPdfPart(provider: string, question: PdfQuestion): Promise<PdfPartResult> {
  if (!PDF_PROVIDERS.includes(provider as ProviderId))
    throw new AiError('bad_request', `${nameOf(provider)} cannot read PDF files.`);
  return ask(provider, { ...question, maxTokens: question.maxTokens ?? 32_000, task: 'convert these pages' });
}

async function ask(provider: string, question: Ask): Promise<PdfPartResult> {
  if (!Object.hasOwn(PROVIDERS, provider)) throw new AiError('bad_request', `Unknown provider ${provider}`);
  const answer = await answerOf(provider as ProviderId, question);
  return { ...answer, text: withoutThoughts(answer.text) };
}

function answerOf(id: ProviderId, question: Ask): Promise<PdfPartResult> {
  if (id === 'anthropic') return askAnthropic(question);
  return id === 'google' ? askGoogle(question) : askChat(id, question);
}

/** Some models, and some hosts of them, leave in the answer what was thought before it. In a book, machines think, too. */
function withoutThoughts(text: string): string {
  const [, answer] = /^(?:\s*<think(?:ing)?>)?(?:(?!<think(?:ing)?>).)*?<\/think(?:ing)?>(.*)$/is.exec(text) ?? [];
  if (answer !== undefined) return answer.trimStart();
  return /^\s*<think(?:ing)?>/i.test(text) ? '' : text;
}
