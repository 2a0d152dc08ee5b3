import type { AiImportPerson } from '../../../shared/characters/answers.ts';
import { formatCount } from '../../app/format.ts';
import { Select } from '../../kit/Field.tsx';
import { ImportanceChoice } from '../ImportanceChoice.tsx';
import { PeopleTable } from '../PeopleTable.tsx';
import { type ReviewChoices, withImportance, withPerson, withTarget } from './reviewChoices.ts';

interface NewPeopleProps {
  people: readonly AiImportPerson[];
  choices: ReviewChoices;
  onChoose: (choices: ReviewChoices) => void;
}

/** The people whom no entry is about yet. */
export function NewPeople({ people, choices, onChoose }: NewPeopleProps) {
  const added = people.filter(({ kind }) => kind === 'new');
  if (!added.length) return null;
  return (
    <>
      <PeopleTable heading="New">
        {added.map((person) => {
          const { key, name, group, importance = '', words, errors = [], maybe } = person;
          const isTaken = !choices.skip.includes(key);
          const isSame = choices.same.includes(key);
          return (
            <tr key={key}>
              <td>
                <input
                  type="checkbox"
                  aria-label={`Import ${name}`}
                  checked={isTaken}
                  onChange={({ target }) => onChoose(withPerson(choices, person, target.checked))}
                />
              </td>
              <th scope="row">
                {name}
                {maybe && (
                  <span className="maybe">
                    <Select
                      className="btn quiet small"
                      aria-label={`Who ${name} is`}
                      value={isSame ? 'target' : 'new'}
                      disabled={!isTaken}
                      options={[
                        { id: 'new', label: 'A new person' },
                        { id: 'target', label: `${maybe.targetName}: add to that entry` },
                      ]}
                      onChange={(who) => onChoose(withTarget(choices, person, who === 'target'))}
                    />
                    <small className="caption">
                      {maybe.reason === 'alias' ? 'shares a name with' : 'has the file name of'} {maybe.targetName}
                    </small>
                  </span>
                )}
                {!isSame &&
                  errors.map(({ message }, at) => (
                    <small key={at} className="caption fault">
                      {message}
                    </small>
                  ))}
              </th>
              <td>{group}</td>
              <td>
                <ImportanceChoice
                  name={name}
                  value={choices.importance[key] ?? importance}
                  onChange={(chosen) => onChoose(withImportance(choices, person, chosen))}
                />
              </td>
              <td>{formatCount(words)}</td>
            </tr>
          );
        })}
      </PeopleTable>
      {added.some(({ errors }) => errors?.length) && (
        <p className="caption">
          Entries that don’t match the format are not ticked. If you import one anyway, it is marked in the list until
          it is fixed.
        </p>
      )}
    </>
  );
}
