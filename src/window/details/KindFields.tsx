import { Select } from '../kit/Field.tsx';

interface KindFieldsProps {
  name: string;
  options: readonly { readonly id: string; readonly label: string }[];
  /** An id of the options; "custom" asks for a name of its own. */
  kind: string;
  onKind: (kind: string) => void;
  custom: string;
  onCustom: (custom: string) => void;
  placeholder: string;
  disabled?: boolean;
}

/** What an entry of a list is: one of the usual kinds, or the writer's own. */
export function KindFields({ name, options, kind, onKind, custom, onCustom, placeholder, disabled }: KindFieldsProps) {
  return (
    <>
      <Select aria-label={name} value={kind} options={options} disabled={disabled} onChange={onKind} />
      {kind === 'custom' && (
        <input
          className="input"
          aria-label={placeholder}
          placeholder={placeholder}
          value={custom}
          disabled={disabled}
          onChange={({ target }) => onCustom(target.value)}
        />
      )}
    </>
  );
}
