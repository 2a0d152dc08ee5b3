import { type FormEvent, useId, useState } from 'react';
import type { Manifest } from '../../shared/book/types.ts';
import { type IpcError, ipcInvoke } from '../app/request.ts';
import { TextField } from '../kit/Field.tsx';
import { FormButtons } from '../kit/FormButtons.tsx';
import { Modal } from '../kit/Modal.tsx';
import { useWhileShown } from '../kit/useWhileShown.ts';
import { titleFault } from './bookTitle.ts';

interface NewBookDialogProps {
  onClose: () => void;
  onCreated: (manifest: Manifest) => void;
  defaultAuthor?: string;
}

export function NewBookDialog({ onClose, onCreated, defaultAuthor = '' }: NewBookDialogProps) {
  const form = useId();
  const [title, setTitle] = useState('');
  const [subtitle, setSubtitle] = useState('');
  const [author, setAuthor] = useState(defaultAuthor);
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);

  const finish = useWhileShown(onCreated);
  const create = async (event: FormEvent) => {
    event.preventDefault();
    if (busy) return;
    const book = { title: title.trim(), subtitle: subtitle.trim(), author: author.trim() };
    const fault = book.title ? titleFault(book.title) : 'Give your book a title.';
    if (fault) return setError(fault);
    setBusy(true);
    try {
      finish(await ipcInvoke('book:create', book)); // stays busy: the caller closes the dialog
    } catch (failure) {
      setError((failure as IpcError).message);
      setBusy(false);
    }
  };

  return (
    <Modal
      title="Create a new book"
      width={480}
      dirty={!!title.trim() || !!subtitle.trim() || author.trim() !== defaultAuthor.trim()}
      onClose={onClose}
      footer={
        <FormButtons form={form} busy={busy} onCancel={onClose}>
          Create book
        </FormButtons>
      }
    >
      <form id={form} className="form" onSubmit={create}>
        <TextField
          label="Title"
          wide
          data-autofocus
          placeholder="e.g. Winter Orchard"
          value={title}
          aria-invalid={error ? true : undefined}
          aria-describedby={`${form}-error`}
          onChange={(event) => {
            setTitle(event.target.value);
            setError('');
          }}
        />
        <TextField
          label={
            <>
              Subtitle <i>(optional)</i>
            </>
          }
          wide
          value={subtitle}
          onChange={(event) => setSubtitle(event.target.value)}
        />
        <TextField label="Author name" wide value={author} onChange={(event) => setAuthor(event.target.value)} />
        <p id={`${form}-error`} className="error wide" role="alert">
          {error}
        </p>
      </form>
    </Modal>
  );
}
