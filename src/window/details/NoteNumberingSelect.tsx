import { NUMBERINGS } from '../../shared/book/references/index.ts';
import type { ReferenceNumbering } from '../../shared/book/types.ts';
import { Field, Select } from '../kit/Field.tsx';

interface NoteNumberingSelectProps {
  value: ReferenceNumbering;
  onChange: (id: ReferenceNumbering) => void;
  /** Whether each page can start anew; without it the list has no such entry. */
  allowPage?: boolean;
  label?: string;
}

/** Where numbers start again: reads on from its label to the unit chosen. */
export function NoteNumberingSelect({
  value,
  onChange,
  allowPage,
  label = 'Number them again from 1 on each',
}: NoteNumberingSelectProps) {
  const options = NUMBERINGS.filter(({ id }) => id !== 'page' || allowPage !== undefined).map((unit) =>
    unit.id === 'page' && !allowPage
      ? { ...unit, label: `${unit.label} (only at the bottom of the page)`, disabled: true }
      : unit,
  );
  return (
    <Field label={label}>
      <Select value={value} options={options} onChange={onChange} />
    </Field>
  );
}
