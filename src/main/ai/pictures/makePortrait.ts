import type { ImageProvider } from '../../../shared/ai/imageModels.ts';
import { oneLine } from '../../../shared/book/values.ts';
import { type PictureKind, pictureKind } from '../../pictureKind.ts';
import { AiError, fetchFile, fetchJson, hostOf, type Json, keyHeaders, nameOf } from '../client/index.ts';
import { makesPictures, noKey } from './models.ts';

/** A picture as it is sent or comes. */
export interface Picture {
  data: Uint8Array;
  mime: string;
}

export interface PortraitOrder {
  apiKey: string;
  model: string;
  prompt: string;
  /** A picture of the same person. */
  reference: Picture | null;
  timeoutMs: number;
  signal?: AbortSignal;
}

type Post = (path: string, body: object) => Promise<Json>;
type Order = Pick<PortraitOrder, 'model' | 'prompt' | 'reference'> & { name: string };
/** A picture as a service gives it: Base64, or where it can be fetched. */
type Made = { base64: string } | { url: string };

const SIZE = '1024x1536';
const QUALITY = 'medium';
const RATIO = '3:4';
const LONGEST_SAID = 300;
const LONGEST_REASON = 200;

const MIME: Record<PictureKind, string> = { png: 'image/png', jpg: 'image/jpeg', webp: 'image/webp' };
const base64Of = ({ data }: Picture) => Buffer.from(data).toString('base64');
const noPicture = (name: string, said = '', advice = 'Try again.') =>
  new AiError('empty', `${name} sent back no picture${said && `: ${said}`}. ${advice}`);

const refusal = (name: string, reason = '') =>
  new AiError(
    'refusal',
    `${name} turned down this portrait${reason && ` (${reason})`}. Change the description or the style and try again.`,
  );

const inWords = (reason: unknown) => String(reason).toLowerCase().replaceAll('_', ' ');

const SERVICES: Record<ImageProvider, (post: Post, order: Order) => Promise<Made>> = {
  async openai(post, { model, prompt, reference, name }) {
    const fields = { model, prompt, size: SIZE, quality: QUALITY };
    const reply = reference
      ? await post('/v1/images/edits', formOf(fields, reference))
      : await post('/v1/images/generations', { ...fields, n: 1 });
    const base64 = reply?.data?.[0]?.b64_json;
    if (!base64) throw noPicture(name);
    return { base64 };
  },

  async google(post, { model, prompt, reference, name }) {
    const picture = reference && { inline_data: { mime_type: reference.mime, data: base64Of(reference) } };
    const reply = await post(`/v1beta/models/${encodeURIComponent(model)}:generateContent`, {
      contents: [{ role: 'user', parts: [{ text: prompt }, ...(picture ? [picture] : [])] }],
      generationConfig: { responseModalities: ['TEXT', 'IMAGE'], imageConfig: { aspectRatio: RATIO } },
    });
    const blocked = reply?.promptFeedback?.blockReason;
    if (blocked) throw refusal(name, inWords(blocked));
    const candidate = reply?.candidates?.[0];
    const parts = [candidate?.content?.parts ?? []].flat().filter((part) => part && !part.thought);
    const base64 = parts.map((part) => (part.inlineData ?? part.inline_data)?.data).find(Boolean);
    if (base64) return { base64 };
    const said = oneLine(parts.map(({ text = '' }) => text).join(' ')).slice(0, LONGEST_SAID);
    const reason = candidate?.finishReason;
    if (reason && reason !== 'STOP') throw refusal(name, [inWords(reason), said].filter(Boolean).join(': '));
    throw noPicture(name, said, 'Try again, or another model.');
  },

  async xai(post, { model, prompt, reference, name }) {
    const answer = { response_format: 'b64_json' };
    const reply = reference
      ? await post('/v1/images/edits', {
          model,
          prompt,
          image: { url: `data:${reference.mime};base64,${base64Of(reference)}`, type: 'image_url' },
          ...answer,
        })
      : await post('/v1/images/generations', { model, prompt, n: 1, aspect_ratio: RATIO, ...answer });
    const { respect_moderation: isAllowed, b64_json: base64, url } = Object(reply?.data?.[0]);
    if (isAllowed === false) throw refusal(name);
    if (base64) return { base64 };
    if (typeof url === 'string' && url.startsWith('https://')) return { url };
    throw noPicture(name);
  },
};

function formOf(fields: Record<string, string>, { data, mime }: Picture): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  const type = mime === 'image/png' || mime === 'image/webp' ? mime.slice('image/'.length) : 'jpg';
  form.append('image[]', new Blob([Uint8Array.from(data)], { type: mime }), `reference.${type}`);
  return form;
}

const REFUSED = /moderation|safety system|content policy|content_policy|safety_violation|not allowed by our safety/i;

/** A refusal that came as an error. */
function asRefusal(name: string, error: unknown): unknown {
  const isOther = !(error instanceof AiError) || !['bad_request', 'unknown', 'auth'].includes(error.kind);
  if (isOther || !REFUSED.test(error.message)) return error;
  return refusal(name, oneLine(error.message).slice(0, LONGEST_REASON));
}

/** Has a service make a portrait. Fails with an `AiError`, of the kind "refusal" when the service turns it down. */
export async function makePortrait(
  provider: string,
  { apiKey, model, prompt, reference, timeoutMs, signal }: PortraitOrder,
): Promise<Picture> {
  if (!makesPictures(provider)) throw new AiError('bad_request', 'Choose OpenAI, Google or xAI to make portraits.');
  if (!apiKey.trim()) throw noKey(provider);
  if (!model) throw new AiError('bad_request', 'Choose an image model first.');
  if (!prompt.trim()) throw new AiError('bad_request', 'The prompt is empty.');
  const name = nameOf(provider);
  const limits = { timeoutMs, ...(signal && { signal }) };
  const headers = keyHeaders(provider, apiKey);
  const post: Post = (path, body) =>
    fetchJson(provider, hostOf(provider) + path, { method: 'POST', headers, body, ...limits });
  const made = await SERVICES[provider](post, { model, prompt: prompt.trim(), reference, name }).catch((error) => {
    throw asRefusal(name, error);
  });
  const data = 'url' in made ? await fetchMade(name, made.url, limits) : Buffer.from(made.base64, 'base64');
  const kind = pictureKind(data);
  if (!kind) throw noPicture(name);
  return { data, mime: MIME[kind] };
}

async function fetchMade(name: string, url: string, limits: Pick<PortraitOrder, 'timeoutMs' | 'signal'>) {
  const { isOk, status, data } = await fetchFile(name, url, limits);
  if (!isOk)
    throw new AiError('empty', `${name} made a picture, but it could not be fetched (HTTP ${status}). Try again.`);
  return data;
}
