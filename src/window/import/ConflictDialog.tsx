import { Fragment, useId } from 'react';
import { Modal } from '../kit/Modal.tsx';
import type { ImportConflict } from './importing.ts';

interface ConflictDialogProps {
  title: string;
  conflict: ImportConflict;
  error: string;
  onChange: (changes: Partial<ImportConflict>) => void;
  onBack: () => void;
  onContinue: () => void;
}

const WAYS = [
  {
    mode: 'overwrite',
    label: 'Overwrite the existing book',
    text: 'The existing book is moved to the Recycle Bin and replaced by this import.',
  },
  {
    mode: 'archive',
    label: 'Archive the existing book',
    text: 'The existing book moves to the Archive; the import takes its place.',
  },
  { mode: 'renameNew', label: 'Rename the new book', text: 'Import under a different title.', name: 'newName' },
  {
    mode: 'renameExisting',
    label: 'Rename the existing book',
    text: 'Give the existing book a new title, then import with this one.',
    name: 'existingNewName',
  },
] as const;

/** Asks what to do when the title of the new book is taken. */
export function ConflictDialog({ title, conflict, error, onChange, onBack, onContinue }: ConflictDialogProps) {
  const group = useId();
  const { mode, notBook } = conflict;
  return (
    <Modal
      title="A book with this name already exists"
      width={560}
      dirty={false}
      onClose={onBack}
      footer={
        <>
          <button type="button" className="btn" onClick={onBack}>
            Back
          </button>
          <button type="button" className={`btn ${mode === 'overwrite' ? 'danger' : 'main'}`} onClick={onContinue}>
            Continue import
          </button>
        </>
      }
    >
      <div className="flow">
        <p className="message">
          There is already a book called “{title}” on your bookshelf. How should the import avoid the conflict?
        </p>
        <fieldset className="stack">
          <legend className="unseen">How to avoid the conflict</legend>
          {WAYS.filter((way) => !notBook || way.mode === 'renameNew').map((way) => (
            <Fragment key={way.mode}>
              <label className={way.mode === 'overwrite' ? 'check danger' : 'check'}>
                <input
                  type="radio"
                  name={group}
                  checked={mode === way.mode}
                  data-autofocus={mode === way.mode || undefined}
                  onChange={() => onChange({ mode: way.mode })}
                />
                <span>
                  <b>{way.label}</b>
                  <small className="caption">{way.text}</small>
                </span>
              </label>
              {'name' in way && mode === way.mode && (
                <input
                  className="input indent"
                  aria-label="New title"
                  value={conflict[way.name]}
                  onChange={({ target }) => onChange({ [way.name]: target.value })}
                />
              )}
            </Fragment>
          ))}
        </fieldset>
        <p className="error" role="alert">
          {error}
        </p>
      </div>
    </Modal>
  );
}
