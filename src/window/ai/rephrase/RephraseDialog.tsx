import { useState } from 'react';
import { Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { FormattedText } from '../FormattedText.tsx';
import { providerOptions } from '../modelChoice.ts';
import { useAi } from '../useAi.ts';
import type { RephraseState, Rephrasing } from './rephraseTool.ts';

interface RephraseDialogProps {
  rephrasing: Rephrasing;
  state: RephraseState;
}

/** The writer's own words beside those suggested. */
export function RephraseDialog({ rephrasing, state }: RephraseDialogProps) {
  const { providers, tones } = useAi();
  const [tone, setTone] = useState(state.tone);
  const [provider, setProvider] = useState(state.provider);
  const isLoading = state.status === 'loading';
  const providerName = providers.find(({ id }) => id === state.provider)?.name;
  const toneLabel = tones.find(({ id }) => id === state.tone)?.label;

  const footer = (
    <>
      <p className="caption">
        {isLoading ? `Asking ${providerName}…` : [providerName, state.model, toneLabel].filter(Boolean).join(' · ')}
      </p>
      <button type="button" className="btn" onClick={rephrasing.discard}>
        {isLoading ? 'Cancel' : 'Discard'}
      </button>
      <button type="button" className="btn main" disabled={isLoading} onClick={rephrasing.replaceWithSuggestion}>
        <Icon name="check" />
        Replace
      </button>
    </>
  );
  return (
    <Modal
      title="Rephrase"
      width={860}
      closeOnOverlay={false}
      dirty={false}
      onClose={rephrasing.discard}
      footer={footer}
    >
      <div className="texts">
        <section>
          <h3>Original</h3>
          <div className="passage">
            <FormattedText md={state.original} />
          </div>
        </section>
        <section>
          <h3>Suggested</h3>
          {isLoading ? (
            <p className="waiting" role="status">
              <Spinner />
              Rephrasing…
            </p>
          ) : (
            <div className="passage">
              <FormattedText md={state.shown ?? ''} />
            </div>
          )}
        </section>
      </div>
      <div className="stay row again">
        <span>Not quite right? Try again with</span>
        <Select aria-label="Tone" value={tone} options={tones} onChange={setTone} />
        <Select aria-label="AI provider" value={provider} options={providerOptions(providers)} onChange={setProvider} />
        <button
          type="button"
          className="btn"
          aria-disabled={isLoading} // a disabled one would take the keyboard's place with it
          onClick={() => isLoading || void rephrasing.runRephrase({ provider, tone, base: state })}
        >
          Try again
        </button>
      </div>
    </Modal>
  );
}
