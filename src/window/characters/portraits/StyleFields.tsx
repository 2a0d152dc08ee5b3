import { useState } from 'react';
import { PORTRAIT_STYLES } from '../../../shared/characters/entry.ts';
import { type PersonStyle, styleFor, styleLabel } from '../../../shared/characters/portraits.ts';
import type { SetSettings } from '../../../shared/characters/types.ts';
import { Field, Select, TextField } from '../../kit/Field.tsx';

interface StyleFieldsProps {
  style: PersonStyle;
  /** The style of the whole cast. */
  common: SetSettings['portraitStyle'];
  isSeries: boolean;
  name: string;
  disabled: boolean;
  /** Sets the person's own style; an empty one takes it away. Absent while the entry is edited as text. */
  onStyle: ((style: string) => void) | undefined;
}

const OWN = 'custom';

/** How one person is drawn: as everybody in the cast, or in a way of their own. */
export function StyleFields({ style, common, isSeries, name, disabled, onStyle }: StyleFieldsProps) {
  const hasOwnWords = style.own && style.preset === OWN;
  const [isOwn, setIsOwn] = useState(hasOwnWords);
  const [words, setWords] = useState(hasOwnWords ? style.custom : '');
  const passWords = () => {
    if (words.trim()) onStyle?.(words.trim());
  };
  const choose = (id: string) => {
    setIsOwn(id === OWN);
    if (id === OWN) passWords();
    else onStyle?.(id);
  };
  return (
    <>
      <Field label="Style" wide>
        <Select
          aria-label="Style for this person"
          value={isOwn ? OWN : style.own ? style.preset : ''}
          disabled={disabled || !onStyle}
          options={[
            { id: '', label: `${isSeries ? 'The series’' : 'This book’s'} style: ${styleLabel(styleFor(common))}` },
            ...PORTRAIT_STYLES.filter(({ id }) => id !== OWN),
            { id: OWN, label: 'My own…' },
          ]}
          onChange={choose}
        />
      </Field>
      {!onStyle && <p className="caption wide">To choose a style for {name} only, switch the entry to Edit as form.</p>}
      {isOwn && (
        <TextField
          wide
          label={`Your style, for ${name} only`}
          placeholder="e.g. A pencil sketch on cream paper"
          value={words}
          disabled={!onStyle}
          onChange={({ target }) => setWords(target.value)}
          onBlur={passWords}
        />
      )}
    </>
  );
}
