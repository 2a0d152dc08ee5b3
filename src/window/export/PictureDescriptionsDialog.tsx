import { useEffect, useState } from 'react';
import type { ExportPictures } from '../../shared/export/types.ts';
import { trackSave } from '../app/flush.ts';
import { ipcInvoke } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';
import { useUnfinished } from '../app/useUnfinished.ts';
import { bookImageUrl } from '../editor/pictures/pictureFiles.ts';
import { Check } from '../kit/Check.tsx';
import { Modal } from '../kit/Modal.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { TextArea } from '../kit/TextArea.tsx';
import { type DescribedRow, describedRows, descriptionChanges, withChanges } from './descriptions.ts';

interface PictureDescriptionsDialogProps {
  bookId: string;
  data: ExportPictures;
  onCancel: () => void;
  onSaved: (descriptions: Record<string, string>) => void;
  saveLabel?: string;
}

const LONGEST_TEXT = 1000;
/** Twice as high as its thumbnail, for sharp screens. */
const THUMBNAIL_PX = 224;

/** Lets the writer say what each picture shows, for readers who cannot see it. */
export function PictureDescriptionsDialog(props: PictureDescriptionsDialogProps) {
  const { bookId, data, onCancel, onSaved, saveLabel = 'Save' } = props;
  const key = `marrowleaf.descriptions.${bookId}`;
  const [rows, setRows] = useState(() => {
    const kept = JSON.parse(localStorage.getItem(key) ?? '{}');
    return describedRows({ ...data, descriptions: withChanges(data.descriptions, kept) });
  });
  const [isSaving, setSaving] = useState(false);
  const showError = useShowError();
  const changes = descriptionChanges(rows, data);
  const isDirty = Object.keys(changes).length > 0;
  useUnfinished('the picture descriptions that you are writing', () => isDirty);
  // They can be an evening's work, and a page that crashes has no time to keep anything.
  const written = JSON.stringify(changes);
  useEffect(() => localStorage.setItem(key, written), [key, written]);
  useEffect(() => () => localStorage.removeItem(key), [key]);
  const save = async () => {
    setSaving(true);
    try {
      if (isDirty) await trackSave(ipcInvoke('book:updateMeta', bookId, { pictureDescriptionChanges: changes }));
      onSaved(withChanges(data.descriptions, changes));
    } catch (error) {
      showError(error);
      setSaving(false);
    }
  };
  return (
    <Modal
      title="Picture descriptions"
      width={680}
      onClose={isSaving ? undefined : onCancel}
      closeOnOverlay={!isSaving}
      dirty={isDirty}
      footer={
        <>
          <button type="button" className="btn" disabled={isSaving} onClick={onCancel}>
            Cancel
          </button>
          <button type="button" className="btn main" disabled={isSaving} onClick={save}>
            {isSaving && <Spinner />}
            {saveLabel}
          </button>
        </>
      }
    >
      <p className="small muted">
        A short description tells readers who use a screen reader or read-aloud what a picture shows, for example “A
        hand-drawn map of the harbour at Haven”. It is not shown on the page. A picture with a caption uses its caption
        unless you write a description.
      </p>
      <div className="descriptions">
        {rows.map((row) => (
          <Description
            key={row.picture.src}
            bookId={bookId}
            row={row}
            onChange={(changes) => setRows(rows.map((one) => (one === row ? { ...row, ...changes } : one)))}
          />
        ))}
      </div>
    </Modal>
  );
}

interface DescriptionProps {
  bookId: string;
  row: DescribedRow;
  onChange: (changes: Partial<DescribedRow>) => void;
}

function Description({ bookId, row, onChange }: DescriptionProps) {
  const { src, caption, chapter } = row.picture;
  return (
    <article>
      <img src={bookImageUrl(bookId, src, { height: THUMBNAIL_PX })} alt="" />
      <div className="stack">
        <p className="small">
          <b>{chapter || 'Untitled chapter'}</b>
          <span className="muted"> · {caption ? `Caption: “${caption}”` : 'No caption'}</span>
        </p>
        <TextArea
          className="input"
          rows={2}
          maxLength={LONGEST_TEXT}
          aria-label={`Description of the picture in ${chapter || 'an untitled chapter'}`}
          placeholder={
            caption ? 'Optional: the caption is used if you leave this empty' : 'What does the picture show?'
          }
          disabled={row.isDecorative}
          value={row.text}
          onChange={({ target }) => onChange({ text: target.value })}
        />
        {!caption && (
          <Check checked={row.isDecorative} onChange={(isDecorative) => onChange({ isDecorative })}>
            Decorative only: no description needed (e-readers call it “image”)
          </Check>
        )}
      </div>
    </article>
  );
}
