import '../dialogs.css';
import { useEffect } from 'react';
import type { SheetImportPlan } from '../../../shared/characters/answers.ts';
import { PROFILES } from '../../../shared/characters/entry.ts';
import type { Importance, SetScope } from '../../../shared/characters/types.ts';
import { trackSave } from '../../app/flush.ts';
import { countOf, formatCount } from '../../app/format.ts';
import { ipcInvoke } from '../../app/request.ts';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useToast } from '../../kit/toast.ts';
import { entries, withItem } from '../counts.ts';
import { ImportanceChoice } from '../ImportanceChoice.tsx';
import { PeopleTable } from '../PeopleTable.tsx';
import { NotesChoice } from '../review/NotesChoice.tsx';
import { ReviewButtons } from '../review/ReviewButtons.tsx';
import { useReview } from '../review/useReview.ts';

interface SheetImportDialogProps {
  scope: SetScope;
  file: string;
  onClose: () => void;
  /** Something was imported. */
  onDone: () => Promise<void>;
}

interface Review {
  plan: SheetImportPlan;
  /** The ids of those who stay out. */
  skip: readonly string[];
  /** Only what the writer has changed. */
  importance: Readonly<Record<string, Importance>>;
  /** The pages that get the sheet's text. */
  notes: readonly string[];
}

/** Brings a cast that was kept in one file into the set. It only adds. */
export function SheetImportDialog({ scope, file, onClose, onDone }: SheetImportDialogProps) {
  const toast = useToast();
  useEffect(() => () => void ipcInvoke('characters:importStop'), []);
  const { review, setReview, isBusy, carryOut } = useReview<Review>(async () => {
    const plan = await ipcInvoke('characters:importRead', scope, file);
    const skip = plan.people.filter(({ exists }) => exists).map(({ id }) => id);
    return { plan, skip, importance: {}, notes: plan.notes.filter(({ exists }) => !exists).map(({ id }) => id) };
  }, onClose);

  if (!review)
    return (
      <Modal title="Import a character sheet" width={720} onClose={onClose}>
        <p className="waiting" role="status">
          <Spinner />
          Reading the sheet…
        </p>
      </Modal>
    );

  const { plan, skip, importance, notes } = review;
  const choose = (changes: Partial<Review>) => setReview({ ...review, ...changes });
  const chosen = plan.people.filter(({ id }) => !skip.includes(id));
  const faulty = chosen.filter(({ errors }) => errors.length).length;
  const profiles = PROFILES.filter(({ id }) => plan.profiles[id]).map(({ label }) => label);

  const importChosen = async () => {
    const choices = { skip: [...skip], importance, notes: [...notes] };
    const { added } = await trackSave(
      ipcInvoke('characters:importCommit', plan.token, choices),
      'Importing the characters…',
    );
    toast(`Imported ${countOf(added, 'character')}.`, { kind: 'success' });
    await onDone();
    onClose();
  };

  const footer = (
    <ReviewButtons
      isBusy={isBusy}
      isReady={chosen.length > 0 || notes.length > 0}
      onCancel={onClose}
      onAccept={() => carryOut(importChosen)}
    >
      Import {countOf(chosen.length, 'character')}
    </ReviewButtons>
  );
  return (
    <Modal title={`Import ${plan.name}`} width={720} onClose={isBusy ? undefined : onClose} footer={footer}>
      <fieldset className="flow" disabled={isBusy}>
        <p>
          Found {countOf(plan.people.length, 'character')}. Text with no field of its own goes to “Other notes” in the
          entry, so nothing is left out. People already here are not changed.
          {scope.kind === 'book' &&
            ' If this sheet covers several books, add this book to a series first, so each book’s text finds its section.'}
        </p>
        {!plan.people.length && <p>Each person needs a heading of their own, such as “## Mats Ek”.</p>}
        {plan.stubs.length > 0 && (
          <p className="small">Left out, because they only point to another entry: {plan.stubs.join(', ')}.</p>
        )}
        {(profiles.length > 0 || faulty > 0) && (
          <p className="small">
            {profiles.length > 0 && `This sheet has ${profiles.join(', ')}, so those fields will be switched on. `}
            {faulty > 0 && `${entries(faulty)} won’t fully match the format; each one will say why.`}
          </p>
        )}
        <NotesChoice notes={plan.notes} chosen={notes} onChoose={(notes) => choose({ notes })} />
        <PeopleTable heading="Name">
          {plan.people.map((person) => (
            <tr key={person.id} className={person.exists ? 'muted' : undefined}>
              <td>
                <input
                  type="checkbox"
                  aria-label={`Import ${person.name}`}
                  checked={!skip.includes(person.id)}
                  onChange={({ target }) => choose({ skip: withItem(skip, person.id, !target.checked) })}
                />
              </td>
              <th scope="row">
                {person.name}
                {person.exists && <i> already here</i>}
              </th>
              <td>{person.group}</td>
              <td>
                <ImportanceChoice
                  name={person.name}
                  value={importance[person.id] ?? person.importance}
                  onChange={(value) => choose({ importance: { ...importance, [person.id]: value } })}
                />
              </td>
              <td>{formatCount(person.words)}</td>
            </tr>
          ))}
        </PeopleTable>
      </fieldset>
    </Modal>
  );
}
