import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AiResult, ModelList, ProviderChoice, ProviderId } from '../../../src/shared/ai/types.ts';
import { ModelChoice, modelOptions } from '../../../src/window/ai/modelChoice.ts';

const provider = (id: ProviderId, ready: boolean, model = ''): ProviderChoice => ({ id, name: id, ready, model });
const PROVIDERS = [provider('anthropic', false), provider('openai', true, 'gpt-old'), provider('google', true)];

const listOf = (...ids: string[]): AiResult<ModelList> => ({
  ok: true,
  models: ids.map((id) => ({ id, name: id.toUpperCase() })),
  defaultModel: ids[0]!,
  credit: null,
  warning: '',
});

const labels = (choice: ModelChoice) => modelOptions(choice.getView()).map(({ label }) => label);

test('a model of the settings stays, none becomes the provider’s own choice', async () => {
  const choice = new ModelChoice(PROVIDERS, 'anthropic', async (id) => listOf(id === 'google' ? 'flash' : 'gpt-new'));
  assert.equal(choice.provider.id, 'openai');
  assert.deepEqual(labels(choice), ['gpt-old']);
  await choice.load();
  assert.deepEqual(labels(choice), ['gpt-old (not in list)', 'GPT-NEW — gpt-new']);
  choice.setProviderId('google');
  assert.deepEqual(labels(choice), ['Loading models…']);
  await new Promise(setImmediate);
  assert.equal(choice.getView().model, 'flash');
});

test('an answer for a provider that was left changes nothing, and a failure leaves the choice usable', async () => {
  const answers = new Map<string, (list: AiResult<ModelList>) => void>();
  const choice = new ModelChoice(PROVIDERS, 'google', (id) => new Promise((done) => answers.set(id, done)));
  const first = choice.load();
  choice.setProviderId('openai');
  answers.get('google')!(listOf('flash'));
  await first;
  assert.deepEqual(choice.getView(), { providerId: 'openai', model: 'gpt-old', models: [], loading: true });
  answers.get('openai')!({ ok: false, error: { kind: 'auth', message: 'No.' } });
  await new Promise(setImmediate);
  assert.deepEqual(labels(choice), ['gpt-old']);
});
