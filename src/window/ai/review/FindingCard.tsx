import { useEffect, useRef } from 'react';
import { goOnBeside, pressedByKey } from '../../editor/sidePanel/goOnBeside.ts';
import { onSingle } from '../../kit/onSingle.ts';
import type { Finding } from './editorRuns.ts';
import { Facts } from './Facts.tsx';
import type { ChapterReview } from './reviewTool.ts';

interface FindingCardProps {
  review: ChapterReview;
  issue: Finding;
  /** The name of what it is about. */
  label: string;
  /** The person of the cast whose entry the text contradicts. */
  person: string | undefined;
  /** Its words stand in the text as they were. */
  isLive: boolean;
  isActive: boolean;
}

function stateOf({ applied, entryUpdated, dismissed, located }: Finding, isLive: boolean): string | undefined {
  if (applied) return 'applied';
  if (entryUpdated) return 'entry updated';
  if (dismissed) return 'resolved';
  if (isLive || located === undefined) return undefined; // its words are still to be looked for
  return located ? 'text changed' : 'not found in text';
}

/** One thing that the AI Editor would change. */
export function FindingCard({ review, issue, label, person, isLive, isActive }: FindingCardProps) {
  const card = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isActive) card.current?.scrollIntoView({ block: 'nearest' });
  }, [isActive]);

  const isOpen = !issue.applied && !issue.dismissed;
  const canChange = isOpen && isLive && issue.suggestion !== '';
  const about = (
    <>
      <i className="dot" />
      {label}
    </>
  );
  const facts = [about, issue.severity === 'high' && <b>important</b>, stateOf(issue, isLive), person];
  return (
    <article ref={card} className={`remark cat-${issue.category} ${isActive ? 'active' : ''} ${isOpen ? '' : 'done'}`}>
      <Facts className="about" facts={facts} />
      {isOpen && isLive ? (
        <button type="button" className="quote" title="Show this passage" onClick={() => review.selectFinding(issue)}>
          <q>{issue.quote}</q>
        </button>
      ) : (
        <p className="quote">
          <q>{issue.quote}</q>
        </p>
      )}
      {issue.suggestion && <p className="instead">{issue.suggestion}</p>}
      <p>{issue.problem}</p>
      {canChange && issue.ambiguous && (
        <p className="muted">These words stood in several places of the text. Change the right ones there.</p>
      )}
      {!issue.applied && (
        <div className="foot">
          {canChange && !issue.ambiguous && (
            <button type="button" className="link apply" onClick={onSingle(() => review.applyFinding(issue))}>
              {person ? 'Fix the text' : 'Apply'}
            </button>
          )}
          {isOpen && person && issue.entryText && (
            <button type="button" className="link" onClick={() => review.updateEntry(issue)}>
              Update the entry…
            </button>
          )}
          <button
            type="button"
            className="link"
            onClick={onSingle((event) => {
              goOnBeside(pressedByKey(event));
              review.resolveFinding(issue, isOpen);
            })}
          >
            {isOpen ? 'Resolve' : 'Reopen'}
          </button>
        </div>
      )}
    </article>
  );
}
