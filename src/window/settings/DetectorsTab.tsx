import type { ReactNode } from 'react';
import { isConfigured } from '../../shared/ai/detectors.ts';
import type { DetectorId } from '../../shared/ai/types.ts';
import { COMPANY } from '../../shared/brand.ts';
import { useApp } from '../app/context.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select, TextField } from '../kit/Field.tsx';
import { OffNote, Privacy } from './AiNotes.tsx';
import { KeyField, Service } from './KeyField.tsx';
import { useKeyTests, useSettingsCopy } from './settingsContext.ts';

/** The services that judge who wrote a text, with the writer's own keys. */
export function DetectorsTab() {
  const { detectorIds, detectors } = useApp().bundle;
  const { copy, settings } = useSettingsCopy();
  const configured = detectorIds.filter((id) => isConfigured(id, settings.detectors[id]));
  const chosen = configured.includes(settings.aiDetector) ? settings.aiDetector : (configured[0] ?? '');
  const options: { id: DetectorId | ''; label: string }[] = configured.map((id) => ({ id, label: detectors[id].name }));
  return (
    <>
      <OffNote what="AI detection is off." />
      <p>
        Used by <b>AI check</b> in the chapter toolbar. Detected passages are highlighted on screen only and never saved
        into your chapter files. When more than one detector is set up you can choose between them in the toolbar.
      </p>
      <Privacy>{`An AI check sends the selected text directly to the detection service, under your own account with it; ${COMPANY} never receives it.`}</Privacy>
      <Field label="Default detector">
        <Select
          value={chosen}
          options={options.length ? options : [{ id: '', label: 'No detector configured' }]}
          disabled={configured.length < 2}
          onChange={(id) => id && copy.set({ aiDetector: id })}
        />
      </Field>
      {detectorIds.map((id) => (
        <DetectorCard key={id} id={id} />
      ))}
    </>
  );
}

function DetectorCard({ id }: { id: DetectorId }) {
  const { name, console } = useApp().bundle.detectors[id];
  const { copy, settings } = useSettingsCopy();
  const { tests } = useKeyTests();
  const { apiKey, email = '', model = '', sandbox = false } = settings.detectors[id];
  const change = (changes: { apiKey: string } | { email: string }) => {
    copy.setDetector(id, changes);
    tests.clear(id);
  };

  const modelField = (label: ReactNode, placeholder: string) => (
    <TextField
      label={label}
      value={model}
      placeholder={placeholder}
      spellCheck={false}
      onChange={({ target }) => copy.setDetector(id, { model: target.value })}
    />
  );
  return (
    <Service name={name} console={console}>
      {id === 'copyleaks' && (
        <TextField
          label="Account email"
          type="email"
          value={email}
          placeholder="name@example.com"
          onChange={({ target }) => change({ email: target.value })}
        />
      )}
      <KeyField
        id={id}
        value={apiKey}
        placeholder={`${name} API key`}
        onChange={(typed) => change({ apiKey: typed })}
        onTest={() => void tests.testDetector(id)}
      >
        {id === 'copyleaks' && (
          <Check checked={sandbox} onChange={(isOn) => copy.setDetector(id, { sandbox: isOn })}>
            Sandbox mode (free mock results for testing)
          </Check>
        )}
      </KeyField>
      {id === 'pangram' && (
        <div>
          {modelField('Detection model', 'pangram-4')}
          <p className="caption">
            Leave as <code>pangram-4</code> unless Pangram advises otherwise; empty uses Pangram’s default.
          </p>
        </div>
      )}
      {id === 'originality' &&
        modelField(
          <>
            AI model version <i>(optional)</i>
          </>,
          'Originality’s default',
        )}
      {id === 'gptzero' && (
        <p className="caption">Testing a GPTZero key scans one short sentence (GPTZero has no free key check).</p>
      )}
    </Service>
  );
}
