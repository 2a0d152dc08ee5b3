import { Icon } from '../kit/Icon.tsx';
import { conflictsOf, conflictText, type DetailsDialogState, noticeText } from './detailsState.ts';
import type { BookDetailsStep } from './detailsStep.ts';
import type { OpenDetails } from './openDetails.ts';

interface DetailsMessagesProps {
  details: OpenDetails;
  state: DetailsDialogState;
  step: BookDetailsStep | undefined;
}

/** What the writer should know before the details themselves. */
export function DetailsMessages({ details, state, step }: DetailsMessagesProps) {
  const conflicts = conflictsOf(state);
  return (
    <>
      {step && <p className="message muted">{step.intro}</p>}
      {step && <Hints step={step} details={details} state={state} />}
      {state.notice.length > 0 && (
        <div className="banner" role="status">
          <Icon name="info" />
          <p className="small">{noticeText(state.notice)}</p>
          <button type="button" className="icon-btn small" aria-label="Dismiss" onClick={details.dismissNotice}>
            <Icon name="x" size={14} />
          </button>
        </div>
      )}
      {conflicts.length > 0 && (
        <div className="banner warn conflicts" role="alert">
          <Icon name="alert" />
          <div>
            <p>
              <b>Changed in two places.</b> {conflictText(conflicts.length)}
            </p>
            <ul>
              {conflicts.map(({ key, label, mine, theirs }) => (
                <li key={key}>
                  {label}: yours “{mine}” · other “{theirs}”
                </li>
              ))}
            </ul>
            <div className="row">
              <button type="button" className="btn" onClick={() => details.settle(false)}>
                Use the other version
              </button>
              <button type="button" className="btn main" onClick={() => details.settle(true)}>
                Keep my version
              </button>
            </div>
          </div>
        </div>
      )}
    </>
  );
}

function Hints({ step, details, state: { form } }: DetailsMessagesProps & { step: BookDetailsStep }) {
  const hints = step.hints.filter((hint) => hint.differs(form));
  if (!hints.length) return null;
  return (
    <div className="banner hints">
      <Icon name="info" />
      <div>
        <b>Found in the new manuscript:</b>
        {hints.map((hint) => (
          <p key={hint.label}>
            <span className="cut">
              {hint.label}: “{hint.value}”
            </span>
            <button type="button" className="btn small" onClick={() => details.edits.put(hint.patch(form))}>
              Use it
            </button>
          </p>
        ))}
      </div>
    </div>
  );
}
