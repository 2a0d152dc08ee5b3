import { type ComponentProps, type ReactNode, useId } from 'react';

interface FieldProps {
  label: ReactNode;
  /** Over both columns of a form. */
  wide?: boolean;
  children: ReactNode;
}

/** A control under its name. */
export function Field({ label, wide, children }: FieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is its child
    <label className={wide ? 'field wide' : 'field'}>
      <span>{label}</span>
      {children}
    </label>
  );
}

interface TextFieldProps extends ComponentProps<'input'>, Omit<FieldProps, 'children'> {
  /** What looks wrong about the text; it is never more than advice. */
  warning?: string;
}

export function TextField({ label, wide, warning, ...input }: TextFieldProps) {
  const note = useId();
  return (
    <div className={wide ? 'field wide' : 'field'}>
      <Field label={label}>
        <input
          className="input"
          {...input}
          {...(warning && { title: warning, 'aria-invalid': true, 'aria-describedby': note })}
        />
      </Field>
      {warning && (
        <p id={note} className="error">
          {warning}
        </p>
      )}
    </div>
  );
}

interface SelectProps<Id extends string> {
  value: string;
  options: readonly { readonly id: Id; readonly label: string; readonly disabled?: boolean }[];
  onChange: (id: Id) => void;
  disabled?: boolean;
  title?: string;
  /** It looks like a field, unless this says otherwise. */
  className?: string;
  /** Its name where it stands in no `Field`. */
  'aria-label'?: string;
}

/** A list to choose from. A value that is none of the options shows as it is. */
export function Select<Id extends string>({ value, options, onChange, ...select }: SelectProps<Id>) {
  return (
    <select className="input" value={value} onChange={({ target }) => onChange(target.value as Id)} {...select}>
      {options.every(({ id }) => id !== value) && (
        <option value={value} hidden>
          {value}
        </option>
      )}
      {options.map(({ id, label, disabled }) => (
        <option key={id} value={id} disabled={disabled}>
          {label}
        </option>
      ))}
    </select>
  );
}
