import { type Answer, json, type Request, refusal } from './answer.ts';

/** The fields that the documentation of each service names for a new picture and for a changed one. */
const FIELDS: Record<string, string[]> = {
  'openai /v1/images/generations': ['model', 'prompt', 'n', 'size', 'quality', 'background', 'output_format'],
  'xai /v1/images/generations': ['model', 'prompt', 'n', 'aspect_ratio', 'resolution', 'response_format'],
  'xai /v1/images/edits': ['model', 'prompt', 'image', 'n', 'aspect_ratio', 'response_format'],
};
const SIZES = ['1024x1024', '1536x1024', '1024x1536', 'auto'];
const RATIOS = ['1:1', '3:4', '4:3', '9:16', '16:9', '2:3', '3:2'];

/** Pictures made of what was asked for. `picture` is what each comes out as. */
export function pictureAnswer(request: Request, picture: Uint8Array): Answer | undefined {
  const { service, path, body, headers } = request;
  const refuse = (message: string) => refusal(request, 400, message);
  const base64 = Buffer.from(picture).toString('base64');
  if (service === 'google' && /models\/[^/:]*image[^/:]*:generateContent$/.test(path)) {
    const { responseModalities, imageConfig } = body.generationConfig ?? {};
    if (!responseModalities?.includes('IMAGE')) return refuse('Set responseModalities to include IMAGE.');
    if (!RATIOS.includes(imageConfig?.aspectRatio)) return refuse('Invalid aspect ratio.');
    const inlineData = { mimeType: 'image/png', data: base64 };
    const parts = [{ text: 'Thinking of a face.', thought: true }, { text: 'Here it is.' }, { inlineData }];
    return json({ candidates: [{ content: { role: 'model', parts }, finishReason: 'STOP' }] });
  }
  if (service === 'openai' && path === '/v1/images/edits') {
    const isWhole =
      headers['content-type']?.startsWith('multipart/form-data') &&
      ['model', 'prompt', 'image[]'].every((field) => body.includes(`name="${field}"`));
    return isWhole ? json({ created: 1, data: [{ b64_json: base64 }] }) : refuse('Send model, prompt and image[].');
  }
  const fields = FIELDS[`${service} ${path}`];
  if (!fields) return undefined;
  const unknown = Object.keys(body).find((field) => !fields.includes(field));
  if (unknown) return refuse(`Unknown parameter: '${unknown}'.`);
  if (body.size && !SIZES.includes(body.size)) return refuse('Invalid size.');
  if (path.endsWith('edits') && !/^data:image\/\w+;base64,./.test(body.image?.url)) return refuse('Invalid image.');
  return json({ created: 1, data: [{ b64_json: base64 }] });
}
