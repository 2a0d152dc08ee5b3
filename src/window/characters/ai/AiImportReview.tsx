import { countOf } from '../../app/format.ts';
import '../dialogs.css';
import { useEffect, useState } from 'react';
import type { AiImportPlan } from '../../../shared/characters/answers.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { trackSave } from '../../app/flush.ts';
import { ipcInvoke } from '../../app/request.ts';
import { useShowError } from '../../app/useShowError.ts';
import { Check } from '../../kit/Check.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useToast } from '../../kit/toast.ts';
import { withItem } from '../counts.ts';
import { EntryAddition } from './EntryAddition.tsx';
import { NewPeople } from './NewPeople.tsx';
import { canImport, firstChoices, type ReviewChoices, resultText, summaryText } from './reviewChoices.ts';

/** What an AI gave back: the last run, a file, or a pasted reply. */
export type AiReplySource = { run: true } | { file: string } | { text: string };

interface AiImportReviewProps {
  scope: SetScope;
  source: AiReplySource;
  onClose: () => void;
  /** Something was imported. */
  onDone: () => Promise<void>;
}

interface Review {
  plan: AiImportPlan;
  choices: ReviewChoices;
}

/** What an AI made of the cast, for the writer to choose from. Nothing changes before Import. */
export function AiImportReview({ scope, source, onClose, onDone }: AiImportReviewProps) {
  const [review, setReview] = useState<Review>();
  const [isImporting, setIsImporting] = useState(false);
  const toast = useToast();
  const showError = useShowError();

  // Read once: another source is another review.
  useEffect(() => {
    let isOpen = true;
    const reading =
      'run' in source ? ipcInvoke('characters:runPlan', scope) : ipcInvoke('characters:aiImportRead', scope, source);
    reading.then(
      (plan) => isOpen && setReview({ plan, choices: firstChoices(plan) }),
      (error) => {
        if (!isOpen) return;
        showError(error);
        onClose();
      },
    );
    return () => {
      isOpen = false;
    };
  }, []);

  if (!review)
    return (
      <Modal title="Import from the AI" width={760} onClose={onClose}>
        <p className="waiting" role="status">
          <Spinner />
          Reading what came back…
        </p>
      </Modal>
    );

  const { plan, choices } = review;
  const choose = (choices: ReviewChoices) => setReview({ plan, choices });
  const importChosen = async () => {
    setIsImporting(true);
    try {
      const result = await trackSave(ipcInvoke('characters:aiImportCommit', plan.token, choices));
      toast(resultText(result), { kind: result.failed.length ? 'error' : 'success' });
      await onDone();
      onClose();
    } catch (error) {
      showError(error);
      setIsImporting(false);
    }
  };

  const failed = plan.people.filter(({ kind }) => kind === 'failed');
  const updates = plan.people.filter(({ kind }) => kind === 'update');
  const footer = (
    <>
      <button type="button" className="btn" disabled={isImporting} onClick={onClose}>
        Cancel
      </button>
      <button
        type="button"
        className="btn main"
        disabled={isImporting || !canImport(plan, choices)}
        onClick={importChosen}
      >
        {isImporting && <Spinner />}
        Import
      </button>
    </>
  );
  return (
    <Modal title={`Import from ${plan.from}`} width={760} onClose={isImporting ? undefined : onClose} footer={footer}>
      <fieldset className="flow" disabled={isImporting}>
        <p>{summaryText(plan)}</p>
        {plan.ignored.length > 0 && (
          <p className="caption">Left out, not being entries or notes pages: {plan.ignored.join(', ')}.</p>
        )}
        {failed.length > 0 && (
          <div className="small">
            <b>Couldn’t be put in the format, so not imported:</b>
            <ul className="plain">
              {failed.map(({ key, name, errors = [] }) => (
                <li key={key}>
                  {name}: {errors.map(({ message }) => message).join(' ')}
                </li>
              ))}
            </ul>
          </div>
        )}
        {plan.notes.length > 0 && (
          <div className="stack">
            {plan.notes.map(({ id, label, words }) => (
              <Check
                key={id}
                checked={choices.notes.includes(id)}
                onChange={(isOn) => choose({ ...choices, notes: withItem(choices.notes, id, isOn) })}
              >
                Add {countOf(words, 'word')} to the {label} page
              </Check>
            ))}
          </div>
        )}
        <NewPeople people={plan.people} choices={choices} onChoose={choose} />
        {updates.map((person) => (
          <EntryAddition key={person.key} person={person} choices={choices} onChoose={choose} />
        ))}
      </fieldset>
    </Modal>
  );
}
