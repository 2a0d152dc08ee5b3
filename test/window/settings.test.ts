import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SettingsBundle, SettingsChange } from '../../src/shared/settings/types.ts';
import { runKeyBackup } from '../../src/window/settings/keyBackup.ts';
import { KeyTests } from '../../src/window/settings/keyTests.ts';
import { SettingsCopy } from '../../src/window/settings/settingsCopy.ts';

const bundle = {
  detectorIds: ['pangram', 'gptzero', 'copyleaks'],
  settings: {
    libraryPath: '/books',
    autosaveSeconds: 5,
    updateServer: 'auto',
    updateFallback: 'ask',
    aiDetector: 'pangram',
    providers: { anthropic: { apiKey: 'sk-1', model: 'old' }, openai: { apiKey: '', model: '' } },
    detectors: { pangram: { apiKey: '', model: 'pangram-4' }, gptzero: { apiKey: '' }, copyleaks: { apiKey: 'c' } },
  },
} as unknown as SettingsBundle;

function open(answer: (...request: unknown[]) => unknown = () => undefined) {
  const saved: SettingsChange[] = [];
  const told: string[] = [];
  const toast = (message: string) => {
    told.push(message);
    return '';
  };
  const copy = new SettingsCopy(bundle, { toast, saveSettings: async (changes) => saved.push(changes) });
  const request = (async (...request: unknown[]) => answer(...request)) as never;
  return { copy, saved, told, toast, request, tests: new KeyTests(copy, request) };
}

test('a save sends only what was changed: the rest may have been stored anew meanwhile', async () => {
  const { copy, saved } = open();
  copy.set({ autosaveSeconds: 9 });
  assert.equal(copy.getView().isChanged, true);
  copy.set({ autosaveSeconds: 5, updateFallback: 'us' });
  copy.setDetector('gptzero', { apiKey: 'g' });
  await copy.save();
  assert.deepEqual(saved, [
    // Copyleaks lacks its account.
    { updateFallback: 'us', aiDetector: 'gptzero', providers: {}, detectors: { gptzero: { apiKey: 'g' } } },
  ]);
  copy.set({ updateFallback: 'ask' });
  copy.setDetector('gptzero', { apiKey: '' });
  assert.equal(copy.getView().isChanged, false, 'changed back');
});

test('a key that is accepted brings its models; an answer about a key that was changed meanwhile says nothing', async () => {
  const models = [{ id: 'lite', name: 'Lite' }];
  const { copy, tests } = open(() => ({
    ok: true,
    models,
    defaultModel: 'lite',
    credit: { remaining: 3.5 },
    warning: '',
  }));
  await tests.testProvider('openai');
  assert.equal(tests.getView().states.openai?.message, 'Enter an API key first.');
  await tests.testProvider('anthropic');
  assert.deepEqual(tests.getView().states.anthropic, {
    state: 'ok',
    message: 'Connected · 1 models available · $3.50 credit left',
  });
  assert.equal(copy.getView().settings.providers.anthropic.model, 'lite');
  assert.equal(copy.getView().isChanged, false, 'the writer has changed nothing');

  const asked = tests.testProvider('anthropic');
  copy.setProvider('anthropic', { apiKey: 'sk-2', model: 'mine' });
  tests.clear('anthropic');
  await asked;
  assert.equal(copy.getView().settings.providers.anthropic.model, 'mine');
  assert.equal(tests.getView().states.anthropic, undefined);
});

test('restored keys wait in the dialog; what this version does not know is passed over', async () => {
  const keys = {
    'provider.openai': { apiKey: 'sk-o', model: '' },
    'provider.__proto__': { apiKey: 'x' },
    'detector.copyleaks': { apiKey: 'c2', email: 'a@b.example' },
  };
  const { copy, request, toast, told } = open(() => ({ keys }));
  await runKeyBackup('import', 'long enough', { copy, request, toast, dialogs: { confirm: async () => true } });
  const { providers, detectors } = copy.getView().settings;
  assert.deepEqual(
    [providers.openai, detectors.copyleaks],
    [
      { apiKey: 'sk-o', model: '' },
      { apiKey: 'c2', email: 'a@b.example' },
    ],
  );
  assert.equal(Object.keys(providers).length, 2);
  assert.deepEqual(told, ['Restored 3 key(s). Click “Save settings” to keep them.']);
});
