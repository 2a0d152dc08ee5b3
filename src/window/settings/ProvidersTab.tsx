import { useEffect } from 'react';
import type { ProviderId } from '../../shared/ai/types.ts';
import { COMPANY } from '../../shared/brand.ts';
import { useApp } from '../app/context.ts';
import { Field, Select } from '../kit/Field.tsx';
import { OffNote, Privacy, useAiAllowed } from './AiNotes.tsx';
import { KeyField, Service } from './KeyField.tsx';
import { useKeyTests, useSettingsCopy } from './settingsContext.ts';

/** The AI services that answer questions, with the writer's own keys. */
export function ProvidersTab() {
  const { bundle } = useApp();
  const { copy, settings } = useSettingsCopy();
  const { tests } = useKeyTests();
  const isAllowed = useAiAllowed();
  const { providerIds, providers } = bundle;
  useEffect(() => {
    if (isAllowed) tests.testStored(providerIds);
  }, [tests, isAllowed, providerIds]);
  return (
    <>
      <OffNote what="AI features are off." />
      <p>
        Used by <b>Rephrase</b>, the <b>AI Editor</b> and the <b>AI index</b>. Test a key to load the provider’s models;
        the budget “lite” model is selected by default.
      </p>
      <Privacy>{`When you use these features, the text you choose and your API key are sent directly to the provider you pick, under your own account with them; ${COMPANY} never receives them.`}</Privacy>
      <div>
        <Field label="Default AI provider">
          <Select
            value={settings.defaultProvider}
            options={providerIds.map((id) => ({
              id,
              label: providers[id].name + (settings.providers[id].apiKey ? '' : ' — no key yet'),
            }))}
            onChange={(defaultProvider) => copy.set({ defaultProvider })}
          />
        </Field>
        <p className="caption">
          Preselected for Rephrase, the AI Editor and the AI index. You can still pick another provider each time.
        </p>
      </div>
      {providerIds.map((id) => (
        <ProviderCard key={id} id={id} />
      ))}
    </>
  );
}

function ProviderCard({ id }: { id: ProviderId }) {
  const { name, keyHint, console } = useApp().bundle.providers[id];
  const { copy, settings } = useSettingsCopy();
  const { tests } = useKeyTests();
  const { apiKey } = settings.providers[id];
  return (
    <Service name={name} console={console}>
      <KeyField
        id={id}
        value={apiKey}
        placeholder={keyHint}
        onChange={(typed) => {
          copy.setProvider(id, { apiKey: typed });
          tests.clear(id);
        }}
        onTest={() => void tests.testProvider(id)}
      />
      <ModelChoice id={id} />
    </Service>
  );
}

function ModelChoice({ id }: { id: ProviderId }) {
  const { copy, settings } = useSettingsCopy();
  const { models } = useKeyTests();
  const { model } = settings.providers[id];
  const loaded = models[id] ?? [];
  const isListed = loaded.some((offered) => offered.id === model);
  const own = model
    ? { id: model, label: loaded.length ? `${model} (not in list)` : model }
    : { id: '', label: loaded.length ? 'Choose a model' : 'Test the key to load models' };
  const offered = loaded.map(({ id, name }) => ({ id, label: name && name !== id ? `${name} — ${id}` : id }));
  return (
    <Field label="Model">
      <Select
        value={model}
        options={isListed ? offered : [own, ...offered]}
        disabled={!loaded.length && !model}
        onChange={(chosen) => copy.setProvider(id, { model: chosen })}
      />
    </Field>
  );
}
