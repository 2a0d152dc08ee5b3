import { useId } from 'react';
import { APP_NAME } from '../../shared/brand.ts';

interface RememberPasswordChoiceProps {
  remember: boolean;
  onChange: (remember: boolean) => void;
  /** This computer can protect what it keeps. */
  canRemember?: boolean | undefined;
}

export function RememberPasswordChoice({ remember, onChange, canRemember = true }: RememberPasswordChoiceProps) {
  const name = useId();
  return (
    <div className="stack" role="radiogroup" aria-label="Sync password on this computer">
      <label className="check">
        <input type="radio" name={name} checked={remember} disabled={!canRemember} onChange={() => onChange(true)} />
        <span>
          Remember it on this computer <span className="muted">(stored encrypted for your Windows account)</span>
        </span>
      </label>
      <label className="check">
        <input type="radio" name={name} checked={!remember} onChange={() => onChange(false)} />
        <span>Ask for it every time {APP_NAME} starts</span>
      </label>
    </div>
  );
}
