import { useState } from 'react';
import { PORTRAIT_STYLES, PROFILES } from '../../../shared/characters/entry.ts';
import type { SetSettings } from '../../../shared/characters/types.ts';
import { Check } from '../../kit/Check.tsx';
import { Field, Select } from '../../kit/Field.tsx';
import { TextArea } from '../../kit/TextArea.tsx';
import type { CastSettingsPatch } from './seriesDesk.ts';

interface CastSettingsProps {
  settings: SetSettings;
  onChange: (patch: CastSettingsPatch) => void;
}

/** What holds for everybody in a cast that several books share. */
export const SharedCastSettings = ({ settings, onChange }: CastSettingsProps) => (
  <section className="group">
    <h3>Personality fields</h3>
    <p className="caption">Shown on every entry here, and asked of AI when it writes entries.</p>
    <div className="row ticks">
      {PROFILES.map(({ id, label }) => (
        <Check key={id} checked={settings.profiles[id]} onChange={(isOn) => onChange({ profiles: { [id]: isOn } })}>
          {label}
        </Check>
      ))}
    </div>
    <PortraitStyleField settings={settings} onChange={onChange} />
  </section>
);

function PortraitStyleField({ settings: { portraitStyle }, onChange }: CastSettingsProps) {
  const { preset, custom } = portraitStyle;
  const [words, setWords] = useState(custom);
  return (
    <>
      <Field label="Portrait style">
        <Select
          value={preset}
          options={PORTRAIT_STYLES}
          onChange={(preset) => onChange({ portraitStyle: { preset } })}
        />
      </Field>
      {preset === 'custom' && (
        <TextArea
          className="input"
          rows={2}
          aria-label="Your own portrait style"
          placeholder="e.g. A pencil sketch on cream paper, soft shading"
          value={words}
          onChange={({ target }) => setWords(target.value)}
          onBlur={() => {
            if (words !== custom) onChange({ portraitStyle: { custom: words } });
          }}
        />
      )}
      <p className="caption">
        For everyone’s portraits here. An entry’s portrait window can choose another style for that person.
      </p>
    </>
  );
}
