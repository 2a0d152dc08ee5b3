import type { AiImportPerson, EntryChange } from '../../../shared/characters/answers.ts';
import { FormattedText } from '../../ai/FormattedText.tsx';
import { Check } from '../../kit/Check.tsx';
import { AI_IMPORT_CHANGE_LABELS, type ReviewChoices, withPerson, withTextBelow } from './reviewChoices.ts';

/** Why a change of the header waits for the writer. */
const HEADER_KEPT_NOTE =
  ' (not added: this entry’s header is kept exactly as it is written; add it by hand if you want it)';

interface EntryAdditionProps {
  person: AiImportPerson;
  choices: ReviewChoices;
  onChoose: (choices: ReviewChoices) => void;
}

/** What an AI has for an entry of the writer's. */
export function EntryAddition({ person, choices, onChoose }: EntryAdditionProps) {
  const { key, name, targetName = '', changes = [] } = person;
  const isTaken = !choices.skip.includes(key);
  const differing = changes.filter(({ kind }) => kind === 'differs');
  const others = changes.filter((change) => change.kind !== 'differs');
  return (
    <section className="addition" aria-label={targetName}>
      <label className="check">
        <input
          type="checkbox"
          aria-label={`Add to ${targetName}`}
          checked={isTaken}
          onChange={({ target }) => onChoose(withPerson(choices, person, target.checked))}
        />
        <span>
          <b>{targetName}</b>
          {name !== targetName && <span className="muted"> (the AI calls them {name})</span>}
        </span>
      </label>
      {others.length > 0 && (
        <ul className="plain small">
          {others.map((change, at) => (
            <ChangeLine key={at} change={change} />
          ))}
        </ul>
      )}
      {differing.map(({ heading, text, mine = '' }) => (
        <div key={heading} className="differing">
          <p className="small">
            <b>{heading}</b> reads differently; yours stays
          </p>
          <div className="texts">
            <div>
              <h3>Yours</h3>
              <div className="passage">
                <FormattedText md={mine} />
              </div>
            </div>
            <div>
              <h3>The AI’s</h3>
              <div className="passage">
                <FormattedText md={text} />
              </div>
            </div>
          </div>
          <Check
            checked={choices.addBelow[key]?.includes(heading) ?? false}
            disabled={!isTaken}
            onChange={(isOn) => onChoose(withTextBelow(choices, person, heading, isOn))}
          >
            Add the AI’s text below yours
          </Check>
        </div>
      ))}
    </section>
  );
}

function ChangeLine({ change: { kind, heading, text, applied } }: { change: EntryChange }) {
  if (kind === 'differs') return null;
  return (
    <li className={applied ? undefined : 'muted'}>
      <b>{AI_IMPORT_CHANGE_LABELS[kind](heading)}:</b> {text}
      {!applied && kind !== 'unknown' && HEADER_KEPT_NOTE}
    </li>
  );
}
