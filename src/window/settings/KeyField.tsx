import { type ReactNode, useState } from 'react';
import type { DetectorId, ProviderId } from '../../shared/ai/types.ts';
import { openAddress } from '../about/LinkedText.tsx';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useAiAllowed } from './AiNotes.tsx';
import type { KeyTestState } from './keyTests.ts';
import { useKeyTests } from './settingsContext.ts';

interface KeyInputProps {
  value: string;
  onChange: (text: string) => void;
  placeholder: string;
}

interface KeyFieldProps extends KeyInputProps {
  /** Whose key it is. */
  id: ProviderId | DetectorId;
  onTest: () => void;
  /** What belongs to the key. */
  children?: ReactNode;
}

/** The key of a service, and whether the service accepts it. */
export function KeyField({ id, onTest, children, ...input }: KeyFieldProps) {
  const state = useKeyTests().states[id];
  const isAllowed = useAiAllowed();
  return (
    <div className="with-key">
      <div className="row">
        <KeyInput {...input} />
        <button type="button" className="btn" disabled={!isAllowed || state?.state === 'testing'} onClick={onTest}>
          Test key
        </button>
      </div>
      <KeyTestStatus st={state} />
      {children}
    </div>
  );
}

/** A secret to type: its characters show only when the writer wants to see them. */
function KeyInput({ value, onChange, placeholder }: KeyInputProps) {
  const [isShown, setShown] = useState(false);
  const label = isShown ? 'Hide key' : 'Show key';
  return (
    <span className="key-input">
      <input
        className="input"
        type={isShown ? 'text' : 'password'}
        aria-label="API key"
        autoComplete="off"
        spellCheck={false}
        value={value}
        placeholder={placeholder}
        onChange={({ target }) => onChange(target.value)}
      />
      <button
        type="button"
        className="icon-btn small"
        data-switch
        title={label}
        aria-label={label}
        onClick={() => setShown(!isShown)}
      >
        <Icon name={isShown ? 'eyeOff' : 'eye'} />
      </button>
    </span>
  );
}

/** What a service said of a key. */
function KeyTestStatus({ st }: { st: KeyTestState | undefined }) {
  if (!st) return null;
  return (
    <p className={`tested ${st.state}`} role="status">
      {st.state === 'testing' ? <Spinner size={14} /> : <Icon name={st.state === 'ok' ? 'check' : 'alert'} size={14} />}
      {st.state === 'testing' ? 'Testing…' : st.message}
    </p>
  );
}

interface ServiceProps {
  name: string;
  /** The page on which its keys are made. */
  console: string;
  children: ReactNode;
}

/** One service with all that it needs. */
export const Service = ({ name, console, children }: ServiceProps) => (
  <section className="service" aria-label={name}>
    <div className="row">
      <h3>{name}</h3>
      <button type="button" className="btn quiet small" onClick={() => openAddress(console)}>
        <Icon name="external" size={14} />
        Get a key
      </button>
    </div>
    {children}
  </section>
);
