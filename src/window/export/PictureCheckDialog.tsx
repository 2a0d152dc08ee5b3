import { Modal } from '../kit/Modal.tsx';

interface PictureCheckDialogProps {
  /** How many pictures readers would hear nothing about. */
  count: number;
  onCancel: () => void;
  onExport: () => void;
  onDescribe: () => void;
}

/** Stands between an e-book and its export while it has pictures that nobody described. */
export const PictureCheckDialog = ({ count, onCancel, onExport, onDescribe }: PictureCheckDialogProps) => (
  <Modal
    title="Pictures without descriptions"
    onClose={onCancel}
    footer={
      <>
        <button type="button" className="btn" onClick={onExport}>
          Export without them
        </button>
        <button type="button" className="btn main" data-autofocus onClick={onDescribe}>
          Describe pictures…
        </button>
      </>
    }
  >
    <p className="message">
      {count === 1
        ? 'A picture in this book has no caption or description. Readers who use a screen reader or read-aloud will not know what it shows.'
        : `${count} pictures in this book have no caption or description. Readers who use a screen reader or read-aloud will not know what they show.`}
    </p>
    <p className="small muted">
      Add a short description, or mark a picture as decorative if it only decorates the page.
    </p>
  </Modal>
);
