import './cloud.css';
import { useState } from 'react';
import { TextField } from '../kit/Field.tsx';
import { syncPasswordMeter } from './passwordMeter.ts';

interface SyncPasswordFieldsProps {
  value: string;
  onChange: (password: string) => void;
  /** The password typed a second time. */
  confirm?: string;
  onConfirm?: (password: string) => void;
  label?: string;
  autoFocus?: boolean;
}

/** A new sync password with how strong it is, and the field to type it again. */
export function SyncPasswordFields({
  value,
  onChange,
  confirm = '',
  onConfirm,
  label = 'Sync password',
  autoFocus = true,
}: SyncPasswordFieldsProps) {
  const { score, label: strength } = syncPasswordMeter(value);
  // Half of the same password is no mistake while it is being typed.
  const [isTyping, setTyping] = useState(false);
  const isDifferent = confirm !== '' && confirm !== value && !(isTyping && value.startsWith(confirm));
  return (
    <>
      <div>
        <TextField
          label={label}
          type="password"
          autoComplete="new-password"
          data-autofocus={autoFocus || undefined}
          value={value}
          onChange={({ target }) => onChange(target.value)}
        />
        <div className="meter" data-score={score}>
          <i />
          <i />
          <i />
          <i />
          <span aria-live="polite">{strength}</span>
        </div>
      </div>
      {onConfirm && (
        <TextField
          label="Type it again"
          type="password"
          autoComplete="new-password"
          value={confirm}
          warning={isDifferent ? 'The two passwords differ.' : ''}
          onFocus={() => setTyping(true)}
          onBlur={() => setTyping(false)}
          onChange={({ target }) => onConfirm(target.value)}
        />
      )}
    </>
  );
}
