import { useState } from 'react';
import { Check } from '../kit/Check.tsx';
import { Modal } from '../kit/Modal.tsx';

interface PdfCreatedDialogProps {
  file: string;
  onAnswer: (isWanted: boolean, isRemembered: boolean) => void;
}

/** Asks whether the writer wants to see where a PDF was saved. */
export function PdfCreatedDialog({ file, onAnswer }: PdfCreatedDialogProps) {
  const [isRemembered, setRemembered] = useState(false);
  return (
    <Modal
      title="PDF created"
      className="created"
      dirty={false}
      onClose={() => onAnswer(false, isRemembered)}
      footer={
        <>
          <button type="button" className="btn" onClick={() => onAnswer(false, isRemembered)}>
            No
          </button>
          <button type="button" className="btn main" data-autofocus onClick={() => onAnswer(true, isRemembered)}>
            Yes, show it
          </button>
        </>
      }
    >
      <p className="message">Would you like to see where the PDF was saved?</p>
      <p className="message muted">{file}</p>
      <Check checked={isRemembered} onChange={setRemembered}>
        Remember my answer (change it later in Settings → General)
      </Check>
    </Modal>
  );
}
