import { useEffect, useSyncExternalStore } from 'react';
import { later } from '../../app/later.ts';
import { Icon } from '../../kit/Icon.tsx';
import { useChapter } from '../chapterContext.ts';
import { referencesTool } from './referencesTool.ts';

/** What notes and citations add to the screen of a chapter. */

const ReferencePopOver = later(async () => (await import('./ReferencePopOver.tsx')).ReferencePopOver);
const NoteDialog = later(async () => (await import('./NoteDialog.tsx')).NoteDialog);
const CiteDialog = later(async () => (await import('./CiteDialog.tsx')).CiteDialog);

function useReferences() {
  const references = useChapter().toolOf(referencesTool);
  return { references, ...useSyncExternalStore(references.subscribe, references.getView) };
}

export function CiteButton() {
  const { references, plan } = useReferences();
  return (
    plan.citations.on && (
      <button
        type="button"
        className="btn quiet small"
        title="Add a citation at the end of the selected text or at the cursor (Ctrl+Alt+C)"
        onClick={references.startCitation}
      >
        <Icon name="cite" />
        Cite
      </button>
    )
  );
}

export function NoteButton() {
  const { references, plan } = useReferences();
  return (
    plan.notes.on && (
      <button
        type="button"
        className="btn quiet small"
        title="Add a note at the end of the selected text or at the cursor (Ctrl+Alt+N)"
        onClick={references.startNote}
      >
        <Icon name="footnote" />
        Note
      </button>
    )
  );
}

export function ReferenceLayers() {
  const { references, shown, edited, plan } = useReferences();
  const hasNotes = plan.notes.on;
  const hasCitations = plan.citations.on;
  useEffect(() => {
    const moment = requestIdleCallback(() => {
      if (hasNotes) void NoteDialog.fetch();
      if (hasCitations) void CiteDialog.fetch();
    });
    return () => cancelIdleCallback(moment);
  }, [hasNotes, hasCitations]);

  const Dialog = edited?.type === 'noteRef' ? NoteDialog : CiteDialog;
  return (
    <>
      {shown && <ReferencePopOver key={shown.pos} references={references} shown={shown} />}
      {edited && <Dialog references={references} edited={edited} />}
    </>
  );
}
