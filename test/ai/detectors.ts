import { type Answer, json, type Request, refusal } from './answer.ts';

/** Copyleaks takes no shorter text. */
const COPYLEAKS_LEAST = 255;

export const COPYLEAKS_TOKEN = 'copyleaks-token-0123456789';

const codePoints = (text: string) => [...text].length;

const placesOf = (text: string, passages: string[]) =>
  passages.filter((passage) => text.includes(passage)).map((passage) => ({ passage, start: text.indexOf(passage) }));

/** The passages of a Pangram task, by its id. */
const tasks = new Map<string, { text: string; passages: string[]; polls: number }>();

function pangram(request: Request, passages: string[]): Answer | undefined {
  const { method, path, body } = request;
  if (method === 'POST' && path === '/task') {
    if (!body.model) return refusal(request, 422, 'model: Field required');
    if (!body.text?.trim()) return refusal(request, 422, 'text: Field required');
    const task_id = crypto.randomUUID();
    tasks.set(task_id, { text: body.text, passages, polls: 0 });
    return json({ task_id });
  }
  const task = tasks.get(path.replace('/task/', ''));
  if (method !== 'GET' || !task) return refusal(request, 404, 'Task not found');
  if (task.polls++ === 0) return json({ task_id: path.replace('/task/', ''), stage: 'STAGE_RUNNING' });
  const { text } = task;
  const found = placesOf(text, task.passages);
  const share = found.reduce((sum, { passage }) => sum + passage.length, 0) / text.length;
  return json({
    stage: 'STAGE_SUCCESS',
    text,
    version: '4.0',
    headline: found.length ? 'AI Detected' : 'Fully Human Written',
    prediction: 'We believe that parts of this text were written by AI.',
    prediction_short: 'Mixed',
    fraction_ai: share,
    fraction_ai_assisted: 0,
    fraction_human: 1 - share,
    windows: found.map(({ passage, start }) => ({
      text: passage,
      label: 'AI-Generated',
      ai_assistance_score: 0.97,
      confidence: 'High',
      start_index: codePoints(text.slice(0, start)),
      end_index: codePoints(text.slice(0, start)) + codePoints(passage),
      word_count: passage.split(/\s+/).length,
    })),
  });
}

const sentencesOf = (text: string) => text.match(/[^.!?]+[.!?]+[”"’]?/g)?.map((sentence) => sentence.trim()) ?? [];

function gptzero(request: Request, passages: string[]): Answer | undefined {
  const { path, body } = request;
  if (path !== '/v2/predict/text') return undefined;
  if (typeof body?.document !== 'string') return refusal(request, 400, 'document is required');
  const sentences = sentencesOf(body.document).map((sentence) => {
    const isAi = passages.some((passage) => passage.includes(sentence));
    return { sentence, generated_prob: isAi ? 0.98 : 0.02, perplexity: 30, highlight_sentence_for_ai: isAi };
  });
  const isMixed = sentences.some(({ generated_prob }) => generated_prob > 0.5);
  return json({
    version: '2026-09-01-base',
    documents: [
      {
        average_generated_prob: 0.4,
        completely_generated_prob: 0.41,
        class_probabilities: isMixed ? { human: 0.2, ai: 0.41, mixed: 0.39 } : { human: 0.95, ai: 0.03, mixed: 0.02 },
        predicted_class: isMixed ? 'mixed' : 'human',
        sentences,
        paragraphs: [],
      },
    ],
  });
}

function originality(request: Request, passages: string[]): Answer | undefined {
  const { path, body } = request;
  if (path === '/api/v1/account/credits/balance') return json({ balance: 1180 });
  if (path !== '/api/v1/scan/ai') return undefined;
  if (!body?.content) return refusal(request, 422, 'The content field is required.');
  const found = placesOf(body.content, passages);
  return json({
    success: true,
    title: body.title,
    credits_used: 3,
    score: found.length ? { original: 0.12, ai: 0.88 } : { original: 0.97, ai: 0.03 },
    blocks: [
      { text: body.content.slice(0, 20), result: { fake: 0.1, real: 0.9, status: 'success' } },
      ...found.map(({ passage }) => ({ text: passage, result: { fake: 0.93, real: 0.07, status: 'success' } })),
    ],
  });
}

function copyleaksLogin(request: Request, key: string): Answer | undefined {
  const { path, body } = request;
  if (path !== '/v3/account/login/api') return undefined;
  if (!body?.email || body?.key !== key) return refusal(request, 401, `The key ${body?.key} is not of ${body?.email}.`);
  const expires = new Date(Date.now() + 48 * 60 * 60 * 1000).toISOString();
  return json({ access_token: COPYLEAKS_TOKEN, '.issued': new Date().toISOString(), '.expires': expires });
}

function copyleaks(request: Request, passages: string[]): Answer | undefined {
  const { path, body } = request;
  if (!/^\/v2\/writer-detector\/[a-z0-9-]{3,36}\/check$/.test(path)) return undefined;
  if (!(body?.text?.length >= COPYLEAKS_LEAST)) return refusal(request, 400, 'The text is too short.');
  const found = placesOf(body.text, passages);
  const share = found.reduce((sum, { passage }) => sum + passage.length, 0) / body.text.length;
  const chars = { starts: found.map(({ start }) => start), lengths: found.map(({ passage }) => passage.length) };
  return json({
    modelVersion: 'v9.0',
    results: [
      { classification: 1, probability: 0.9, matches: [{ text: { chars: { starts: [0], lengths: [10] } } }] },
      { classification: 2, probability: 0.73, matches: [{ text: { chars } }] },
    ],
    summary: { human: 1 - share, ai: share },
    scannedDocument: { scanId: path.split('/')[3], totalWords: 73, actualCredits: 1 },
  });
}

/** What a detector answers when an AI wrote these passages. */
export function detectorAnswer(request: Request, passages: string[], copyleaksKey: string): Answer | undefined {
  if (request.service === 'copyleaks-login') return copyleaksLogin(request, copyleaksKey);
  const detectors: Record<string, typeof pangram> = { pangram, gptzero, originality, copyleaks };
  return detectors[request.service]?.(request, passages);
}
