import './series.css';
import type { MergeCandidate, MergeDecision, MergePreview } from '../../../shared/characters/answers.ts';
import { trackSave } from '../../app/flush.ts';
import { ipcInvoke } from '../../app/request.ts';
import { Select } from '../../kit/Field.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useToast } from '../../kit/toast.ts';
import { ReviewButtons } from '../review/ReviewButtons.tsx';
import { useReview } from '../review/useReview.ts';
import { decisionFor, isMatched, proposedDecisions } from './mergeChoices.ts';

/** What the list of choices has for nobody of the series; no file can have such a name. */
const NOBODY = '/';

const PICKS = [
  { id: 'series', label: 'Keep the series’ text' },
  { id: 'book', label: 'Use this book’s text' },
  { id: 'both', label: 'Keep both' },
] as const;

interface MergeReviewDialogProps {
  bookId: string;
  seriesId: string;
  onClose: () => void;
  /** The book's characters are in the series. */
  onDone: () => Promise<void>;
}

interface Review {
  preview: MergePreview;
  /** What becomes of each: what was proposed, or what the writer chose instead. */
  decisions: Record<string, MergeDecision>;
}

/** Who of a book's characters is who in its series, before they are joined. Nothing changes before Merge. */
export function MergeReviewDialog({ bookId, seriesId, onClose, onDone }: MergeReviewDialogProps) {
  const toast = useToast();
  const { review, setReview, isBusy, carryOut } = useReview<Review>(async () => {
    const preview = await ipcInvoke('series:mergePreview', bookId, seriesId);
    return { preview, decisions: proposedDecisions(preview) };
  }, onClose);

  if (!review)
    return (
      <Modal title="Merge into the series" width={780} onClose={onClose}>
        <Spinner />
      </Modal>
    );

  const { preview, decisions } = review;
  const { book, series, items, notes } = preview;
  const merge = async () => {
    const { merged, added } = await trackSave(
      ipcInvoke('series:merge', bookId, seriesId, { decisions }),
      'Merging the characters…',
    );
    toast(`"${book}" joined ${series}: ${merged} merged, ${added} added.`, { kind: 'success' });
    await onDone();
  };
  const newcomers = items.filter((item) => !isMatched(item));
  return (
    <Modal
      title={`Merge “${book}” into ${series}`}
      width={780}
      onClose={isBusy ? undefined : onClose}
      footer={
        <ReviewButtons isBusy={isBusy} onCancel={onClose} onAccept={() => carryOut(merge)}>
          Merge
        </ReviewButtons>
      }
    >
      <fieldset className="flow" disabled={isBusy}>
        <p>
          This book has its own characters. Check who is who below. The book’s own files go to the Recycle Bin once they
          have joined the series.
        </p>
        {items.filter(isMatched).map((item) => (
          <Match
            key={item.id}
            item={item}
            decision={decisions[item.id]!}
            onDecide={(decision) => setReview({ preview, decisions: { ...decisions, [item.id]: decision } })}
          />
        ))}
        {newcomers.length > 0 && (
          <p>
            <b>New to the series:</b> {newcomers.map(({ name }) => name).join(', ')}
          </p>
        )}
        {notes.length > 0 && (
          <p>
            <b>Added to the series’ notes:</b> {notes.map(({ label }) => label).join(', ')}
          </p>
        )}
      </fieldset>
    </Modal>
  );
}

interface MatchProps {
  item: MergePreview['items'][number];
  decision: MergeDecision;
  onDecide: (decision: MergeDecision) => void;
}

/** Somebody of the book who may be somebody of the series. */
function Match({ item, decision, onDecide }: MatchProps) {
  const { name, about, matchName, reason, others, isSeparate } = item;
  const { action, target, picks = {} } = decision;
  const candidates = [item, ...others];
  const chosen = action === 'merge' ? candidates.find(({ matchId }) => matchId === target) : undefined;
  const isUnsure = isSeparate || others.length > 0;
  const signOf = ({ matchName, matchAbout }: MergeCandidate) =>
    [matchName !== name && matchName, matchAbout].filter(Boolean).join(', ') || matchName;
  return (
    <section className="match">
      <div>
        <p>
          <b>{name}</b> may be <b>{matchName}</b> in the series{reason === 'alias' && ' (by another name)'}
        </p>
        {isUnsure && about && <p className="caption">{`${name} in this book: ${about}`}</p>}
        {isUnsure &&
          candidates.map(
            ({ matchId, matchName, matchAbout }) =>
              matchAbout && <p key={matchId} className="caption">{`${matchName} in the series: ${matchAbout}`}</p>,
          )}
      </div>
      <Select
        aria-label={`What to do with ${name}`}
        title={isUnsure ? about : undefined} // or two people of one name would have the same list
        value={chosen?.matchId ?? NOBODY}
        options={[
          ...candidates.map((candidate) => ({
            id: candidate.matchId!,
            label: others.length ? `Same person: ${signOf(candidate)}` : 'Same person: merge',
          })),
          { id: NOBODY, label: 'Different person: keep separate' },
        ]}
        onChange={(id) => onDecide(decisionFor(item, id === NOBODY ? null : id))}
      />
      {chosen?.differences.map(({ heading, series, book }) => (
        <div key={heading} className="difference">
          <h3>{heading}</h3>
          <Select
            aria-label={`${heading} of ${name}`}
            value={picks[heading] ?? 'series'}
            options={PICKS}
            onChange={(pick) => onDecide({ ...decision, picks: { ...picks, [heading]: pick } })}
          />
          <div className="texts">
            <div>
              <p className="caption">In the series</p>
              <p className="passage">{series}</p>
            </div>
            <div>
              <p className="caption">In this book</p>
              <p className="passage">{book}</p>
            </div>
          </div>
        </div>
      ))}
    </section>
  );
}
