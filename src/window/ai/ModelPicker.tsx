import type { ProviderChoice } from '../../shared/ai/types.ts';
import { Field, Select } from '../kit/Field.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { modelOptions, providerOptions } from './modelChoice.ts';
import type { useModelChoice } from './useModelChoice.ts';

interface ModelPickerProps {
  providers: readonly ProviderChoice[];
  choice: ReturnType<typeof useModelChoice>;
}

/** The two fields for a form in which the writer chooses who is asked. */
export function ModelPicker({ providers, choice }: ModelPickerProps) {
  return (
    <>
      <Field label="AI provider">
        <Select value={choice.providerId} options={providerOptions(providers)} onChange={choice.setProviderId} />
      </Field>
      <Field label={<>Model {choice.loading && <Spinner />}</>}>
        <Select value={choice.model} options={modelOptions(choice)} onChange={choice.setModel} />
      </Field>
    </>
  );
}
