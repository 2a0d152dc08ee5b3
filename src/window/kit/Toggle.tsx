import type { ReactNode } from 'react';

interface ToggleProps {
  checked?: boolean | undefined;
  onChange: (checked: boolean) => void;
  label: ReactNode;
  hint?: string;
  disabled?: boolean;
}

/** A checkbox that looks like a switch. */
export function Toggle({ checked = false, onChange, label, hint, disabled }: ToggleProps) {
  return (
    <label className="toggle">
      <input
        className="unseen"
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span className="track" />
      <span>
        <span className="label">{label}</span>
        {hint && <small className="caption">{hint}</small>}
      </span>
    </label>
  );
}
