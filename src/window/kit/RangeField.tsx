interface RangeFieldProps {
  label: string;
  value: number;
  min: number;
  max: number;
  /** Any value between the ends without it. */
  step?: number;
  /** How the value is written at the end of the label. */
  format?: (value: number) => string;
  onChange: (value: number) => void;
  wide?: boolean;
  disabled?: boolean;
}

/** A slider under its name, which ends with the value. */
export const RangeField = ({ label, value, format = String, onChange, wide, ...range }: RangeFieldProps) => (
  <label className={wide ? 'field range wide' : 'field range'}>
    <span>
      {label} <span className="value">{format(value)}</span>
    </span>
    <input type="range" value={value} onChange={({ target }) => onChange(Number(target.value))} {...range} />
  </label>
);

/** A factor: "2.7×". */
export const scaleText = (factor: number): string => `${Math.round(factor * 100) / 100}×`;
