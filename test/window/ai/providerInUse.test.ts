import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ProviderChoice, ProviderId } from '../../../src/shared/ai/types.ts';
import { needsKeyText, providerInUse } from '../../../src/window/ai/providerInUse.ts';

const providers = (...ready: ProviderId[]): ProviderChoice[] =>
  (['anthropic', 'openai', 'google'] as const).map((id) => ({ id, name: id, ready: ready.includes(id), model: '' }));

test('the provider picked is asked until the default is another one, and never one without a key while another has one', () => {
  const picked = { id: 'google', basedOn: 'openai' } as const;
  const all = providers('anthropic', 'openai', 'google');
  assert.equal(providerInUse(all, 'openai', picked).id, 'google');
  assert.equal(providerInUse(all, 'anthropic', picked).id, 'anthropic');
  assert.equal(providerInUse(providers('openai'), 'openai', picked).id, 'openai');
  assert.equal(providerInUse(providers('anthropic'), 'openai', picked).id, 'anthropic');
  assert.equal(providerInUse(providers(), 'openai', picked).id, 'openai');
});

test('what needs a key is said in one sentence', () => {
  assert.equal(needsKeyText(['the AI Editor']), 'The AI Editor needs an API key.');
  assert.equal(
    needsKeyText(['Rephrase', 'the AI Editor', 'AI checks']),
    'Rephrase, the AI Editor and AI checks need an API key.',
  );
});
