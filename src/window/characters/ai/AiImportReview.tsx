import '../dialogs.css';
import { useEffect } from 'react';
import type { AiImportPlan } from '../../../shared/characters/answers.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { trackSave } from '../../app/flush.ts';
import { ipcInvoke } from '../../app/request.ts';
import { ErrorBanner } from '../../kit/ErrorBanner.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useToast } from '../../kit/toast.ts';
import { NotesChoice } from '../review/NotesChoice.tsx';
import { ReviewButtons } from '../review/ReviewButtons.tsx';
import { useReview } from '../review/useReview.ts';
import { EntryAddition } from './EntryAddition.tsx';
import { NewPeople } from './NewPeople.tsx';
import { canImport, choicesAgain, firstChoices, type ReviewChoices, resultText, summaryText } from './reviewChoices.ts';

const UNFINISHED =
  'The reply doesn’t end with “=== end ===”: its last entry may be cut short, and others may be missing. Ask the AI to continue, then import all of its answers as one text.';

/** What an AI gave back: the last run, a file, or a pasted reply. */
export type AiReplySource = { run: true } | { file: string } | { text: string };

interface AiImportReviewProps {
  scope: SetScope;
  source: AiReplySource;
  onClose: () => void;
  /** It was imported, all of it or not. */
  onDone: (isWhole: boolean) => Promise<void>;
}

interface Review {
  plan: AiImportPlan;
  choices: ReviewChoices;
}

/** What an AI made of the cast, for the writer to choose from. Nothing changes before Import. */
export function AiImportReview({ scope, source, onClose, onDone }: AiImportReviewProps) {
  const toast = useToast();
  useEffect(() => () => void ipcInvoke('characters:importStop'), []);
  const read = (): Promise<AiImportPlan> =>
    'run' in source ? ipcInvoke('characters:runPlan', scope) : ipcInvoke('characters:aiImportRead', scope, source);
  const { review, setReview, isBusy, carryOut } = useReview<Review>(async () => {
    const plan = await read();
    return { plan, choices: firstChoices(plan) };
  }, onClose);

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
    const result = await trackSave(
      ipcInvoke('characters:aiImportCommit', plan.token, choices),
      'Importing the characters…',
    );
    const isWhole = result.failed.length === 0;
    toast(resultText(result), { kind: isWhole ? 'success' : 'error' });
    await onDone(isWhole);
    // What could not be saved stays here to be tried again, chosen as it was.
    const left = isWhole ? undefined : await read().catch(() => undefined);
    if (left) setReview({ plan: left, choices: choicesAgain(left, review) });
    else onClose();
  };

  const failed = plan.people.filter(({ kind }) => kind === 'failed');
  const updates = plan.people.filter(({ kind }) => kind === 'update');
  const footer = (
    <ReviewButtons
      isBusy={isBusy}
      isReady={canImport(plan, choices)}
      onCancel={onClose}
      onAccept={() => carryOut(importChosen)}
    >
      Import
    </ReviewButtons>
  );
  return (
    <Modal title={`Import from ${plan.from}`} width={760} onClose={isBusy ? undefined : onClose} footer={footer}>
      <fieldset className="flow" disabled={isBusy}>
        <p>{summaryText(plan)}</p>
        <ErrorBanner>{plan.isUnfinished ? UNFINISHED : ''}</ErrorBanner>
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
        <NotesChoice notes={plan.notes} chosen={choices.notes} onChoose={(notes) => choose({ ...choices, notes })} />
        <NewPeople people={plan.people} choices={choices} onChoose={choose} />
        {updates.map((person) => (
          <EntryAddition key={person.key} person={person} choices={choices} onChoose={choose} />
        ))}
      </fieldset>
    </Modal>
  );
}
