import { modelLabel, providerOptions } from '../../ai/modelChoice.ts';
import { Field, Select } from '../../kit/Field.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import type { useImageModel } from './useImageModel.ts';

interface ServiceFieldsProps {
  service: ReturnType<typeof useImageModel>;
  disabled: boolean;
}

/** Who draws. */
export function ServiceFields({ service, disabled }: ServiceFieldsProps) {
  const { providers, providerId, models, model, loading, error } = service;
  const listed = models.map((one) => ({ id: one.id, label: modelLabel(one) }));
  return (
    <>
      <div className="form">
        <Field label="Image service">
          <Select
            value={providerId}
            disabled={disabled}
            options={providerOptions(providers)}
            onChange={service.setProviderId}
          />
        </Field>
        <Field label={<>Model {loading && <Spinner />}</>}>
          <Select
            value={model}
            disabled={disabled || !listed.length}
            options={listed.length ? listed : [{ id: '', label: loading ? 'Loading models…' : 'None' }]}
            onChange={service.setModel}
          />
        </Field>
      </div>
      {!providers.some(({ ready }) => ready) && (
        <p className="caption">
          To make portraits here, add an OpenAI, Google or xAI key in Settings → AI providers. Or copy the prompt into
          any image tool and choose the picture it makes.
        </p>
      )}
      {error && (
        <p className="error" role="alert">
          {error}
        </p>
      )}
    </>
  );
}
