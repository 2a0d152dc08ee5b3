import { AiError, emptyReply } from './aiError.ts';
import type { Ask, PdfPartResult } from './asking.ts';
import { errorInReply, fetchJson, type Json, keyHeaders } from './fetchJson.ts';
import { hostOf } from './hosts.ts';

const REFUSALS = ['SAFETY', 'PROHIBITED_CONTENT', 'BLOCKLIST', 'RECITATION'];
/** An answer that ended for any other reason is no whole one. */
const WHOLE = ['STOP', 'FINISH_REASON_UNSPECIFIED'];

/** Asks a Gemini model. */
export async function askGoogle(ask: Ask): Promise<PdfPartResult> {
  const { apiKey, model, system, user, pdfBase64, maxTokens, timeoutMs, signal } = ask;
  const pages = pdfBase64 ? [{ inlineData: { mimeType: 'application/pdf', data: pdfBase64 } }] : [];
  const reply = await fetchJson(
    'google',
    `${hostOf('google')}/v1beta/models/${encodeURIComponent(model)}:generateContent`,
    {
      method: 'POST',
      headers: keyHeaders('google', apiKey),
      body: {
        systemInstruction: { parts: [{ text: system }] },
        contents: [{ role: 'user', parts: [...pages, { text: user }] }],
        generationConfig: { maxOutputTokens: maxTokens },
      },
      timeoutMs,
      signal,
    },
  );
  return answerOf(reply);
}

function answerOf(reply: Json): PdfPartResult {
  const { error, promptFeedback, candidates, usageMetadata } = Object(reply);
  if (error) throw errorInReply('google', error);
  if (promptFeedback?.blockReason)
    throw new AiError('refusal', `Gemini blocked the request (${promptFeedback.blockReason}).`);
  const candidate = candidates?.[0];
  if (!candidate) throw emptyReply('google');
  const { finishReason: reason, content } = candidate;
  if (REFUSALS.includes(reason)) throw new AiError('refusal', `Gemini stopped for ${reason.toLowerCase()} reasons.`);
  const parts: Json[] = content?.parts ?? [];
  return {
    text: parts.map((part) => (part?.thought ? '' : (part?.text ?? ''))).join(''),
    usage: { input: usageMetadata?.promptTokenCount || 0, output: usageMetadata?.candidatesTokenCount || 0 },
    cut: !WHOLE.includes(reason ?? 'STOP'),
  };
}
