import type { ReactNode } from 'react';
import { Field } from '../kit/Field.tsx';
import { NumberInput } from '../kit/NumberInput.tsx';

interface LengthFieldProps {
  label: string;
  value: number;
  onChange: (value: number) => void;
  min?: number;
  max?: number;
  step?: number;
  unit?: string;
}

/** A length to type, in inches unless another unit is given. */
export const LengthField = ({ label, unit = 'in', min = 0, max = 3, step = 0.05, ...number }: LengthFieldProps) => (
  <Field label={label}>
    <span className="with-unit">
      <NumberInput min={min} max={max} step={step} {...number} />
      {unit}
    </span>
  </Field>
);

/** Controls on the left, on the right what they do to the book. */
export const WithMocks = ({ form, children }: { form: ReactNode; children: ReactNode }) => (
  <div className="form-and-aside">
    <div className="form">{form}</div>
    {children}
  </div>
);
