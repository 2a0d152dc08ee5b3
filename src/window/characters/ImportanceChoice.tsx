import { IMPORTANCE } from '../../shared/characters/entry.ts';
import type { Importance } from '../../shared/characters/types.ts';
import { Select } from '../kit/Field.tsx';
import { capitalised } from './counts.ts';

export const IMPORTANCE_CHOICES = IMPORTANCE.map((id) => ({ id, label: capitalised(id) }));

interface ImportanceChoiceProps {
  name: string;
  value: string;
  onChange: (importance: Importance) => void;
}

/** How much of the story somebody carries, chosen in the row of a table. */
export const ImportanceChoice = ({ name, value, onChange }: ImportanceChoiceProps) => (
  <Select
    className="btn quiet small"
    aria-label={`Importance of ${name}`}
    value={value}
    options={IMPORTANCE_CHOICES}
    onChange={onChange}
  />
);
