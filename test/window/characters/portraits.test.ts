import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ProviderChoice } from '../../../src/shared/ai/types.ts';
import { ImageModel } from '../../../src/window/characters/portraits/imageModel.ts';

const provider = (id: ProviderChoice['id'], ready = true): ProviderChoice => ({ id, name: id, ready, model: '' });
const listed = (...ids: string[]) => ({ ok: true, models: ids.map((id) => ({ id, name: id })), defaultModel: ids[0] });

/** What is offered at first, when `saved` was chosen once and the service answers `answer`. */
async function offered(saved: string, answer: object | Error, ready = true) {
  const asked: string[] = [];
  const choice = new ImageModel([provider('anthropic'), provider('xai', ready), provider('google', ready)], {
    storage: { getItem: () => saved, setItem: () => {} },
    request: (async (_channel: string, id: string) => {
      asked.push(id);
      if (answer instanceof Error) throw answer;
      return answer;
    }) as never,
  });
  await choice.load();
  const { providerId, model, models, error, loading } = choice.getView();
  assert.equal(loading, false);
  return { providerId, model, count: models.length, error, asked: asked.join() };
}

test('the last choice holds as long as its service has it', async () => {
  const saved = (provider: string, model: string) => JSON.stringify({ provider, model });
  const google = { providerId: 'google', model: 'a', count: 2, error: '', asked: 'google' };
  for (const [stored, expected] of [
    ['{broken', google],
    [saved('openai', 'b'), google],
    [saved('google', 'b'), { ...google, model: 'b' }],
    [saved('google', 'gone'), google],
    [saved('xai', 'b'), { ...google, providerId: 'xai', model: 'b', asked: 'xai' }],
  ] as const)
    assert.deepEqual(await offered(stored, listed('a', 'b')), expected, stored);
});

test('without a list the usual models can be tried, but not when nothing may be asked', async () => {
  const refused = await offered('', { ok: false, error: { kind: 'network', message: 'No answer.' } });
  assert.equal(refused.error, 'No answer. You can still try a usual model.');
  assert.equal(refused.model, 'gemini-nano-banana-2.1');
  const offline = await offered('', new Error('AI is off.'));
  assert.deepEqual([offline.count, offline.error], [0, 'AI is off.']);
  assert.equal((await offered('', listed('a'), false)).asked, '', 'no key, no question');
});
