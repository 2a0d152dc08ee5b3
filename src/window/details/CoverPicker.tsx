import { useEffect, useRef, useState } from 'react';
import { ipcInvoke } from '../app/request.ts';
import { useFileDrop } from '../app/useFileDrop.ts';
import { useShowError } from '../app/useShowError.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useToast } from '../kit/toast.ts';
import { BookCover } from '../shelf/BookCover.tsx';

interface CoverPickerProps {
  book: { id: string; title: string; coverRev: number };
  /** Told once another cover, or none, is stored. */
  onChanged: () => void;
}

/** The book's cover with what can be done to it. Each change is stored at once. */
export function CoverPicker({ book, onChanged }: CoverPickerProps) {
  const { id, coverRev } = book;
  const toast = useToast();
  const showError = useShowError();
  const [isBusy, setBusy] = useState(false);

  /** Without a file the main process asks for one. */
  const change = async (file?: string) => {
    setBusy(true);
    try {
      const answer = await ipcInvoke('book:setCover', id, file);
      if ('canceled' in answer && answer.canceled) return;
      toast('Cover updated.', { kind: 'success' });
      onChanged();
    } catch (error) {
      showError(error);
    } finally {
      setBusy(false);
    }
  };
  // "Remove" goes with the cover, and the focus with it.
  const changeButton = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (!coverRev && document.activeElement === document.body) changeButton.current?.focus();
  }, [coverRev]);
  const drop = useFileDrop((file) => file && !isBusy && change(file));

  return (
    <fieldset className={`cover-picker ${drop.isTarget ? 'drop' : ''}`} aria-label="Cover" {...drop.handlers}>
      <BookCover book={book} />
      <button
        ref={changeButton}
        type="button"
        className="btn"
        aria-disabled={isBusy}
        onClick={() => isBusy || change()}
      >
        {isBusy ? <Spinner /> : <Icon name="image" />}
        {coverRev ? 'Change cover…' : 'Add cover…'}
      </button>
      {coverRev > 0 && (
        <button
          type="button"
          className="btn quiet"
          onClick={() => ipcInvoke('book:removeCover', id).then(onChanged, showError)}
        >
          Remove
        </button>
      )}
      <p className="caption">Or drop a JPEG/PNG here. Shown on the bookshelf; optional in PDF export.</p>
    </fieldset>
  );
}
