import type { FontChoice } from '../../shared/pdf/types.ts';
import { Select } from '../kit/Field.tsx';

interface FontSelectProps {
  value: string;
  fonts: readonly FontChoice[];
  /** What stands before the fonts. */
  others?: readonly { id: string; label: string }[];
  onChange: (id: string) => void;
}

/** The fonts of the print PDF. One that this computer lacks is named, but cannot be chosen. */
export const FontSelect = ({ value, fonts, others = [], onChange }: FontSelectProps) => (
  <Select
    value={value}
    options={[
      ...others,
      ...fonts.map(({ id, label, available }) => ({
        id,
        label: available ? label : `${label} — not installed`,
        disabled: !available,
      })),
    ]}
    onChange={onChange}
  />
);
