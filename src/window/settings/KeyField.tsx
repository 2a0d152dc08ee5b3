import { type ReactNode, useState } from 'react';
import { ipcInvoke } from '../app/request.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import type { KeyTestState } from './keyTests.ts';

interface KeyInputProps {
  value: string;
  onChange: (text: string) => void;
  placeholder: string;
}

/** A secret to type: its characters show only when the writer wants to see them. */
export function KeyInput({ value, onChange, placeholder }: KeyInputProps) {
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
export function KeyTestStatus({ st }: { st: KeyTestState | undefined }) {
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
      <button
        type="button"
        className="btn quiet small"
        onClick={() => void ipcInvoke('shell:openExternal', console).catch(() => {})}
      >
        <Icon name="external" size={14} />
        Get a key
      </button>
    </div>
    {children}
  </section>
);
