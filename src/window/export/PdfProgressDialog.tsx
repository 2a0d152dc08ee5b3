import { clamp } from '../../shared/book/values.ts';
import { PDF_STAGE_TEXTS } from '../../shared/export/formats.ts';
import { Modal } from '../kit/Modal.tsx';

interface PdfProgressDialogProps {
  isPreview: boolean;
  fraction: number;
  stage: string | null;
  isCanceling: boolean;
  onCancel: () => void;
}

/** How far a PDF is, and the way to stop it. */
export function PdfProgressDialog({ isPreview, fraction, stage, isCanceling, onCancel }: PdfProgressDialogProps) {
  const title = isPreview ? 'Building the preview' : 'Creating the PDF';
  const percent = clamp(Math.round(fraction * 100), 0, 100);
  const status = isPreview && stage === 'save' ? 'Opening the preview…' : PDF_STAGE_TEXTS[stage ?? 'prepare'];
  return (
    <Modal
      title={title}
      width={440}
      className="build"
      dirty={false}
      closeOnOverlay={false}
      onClose={onCancel}
      footer={
        <button type="button" className="btn" disabled={isCanceling} data-autofocus onClick={onCancel}>
          {isCanceling ? 'Canceling…' : 'Cancel'}
        </button>
      }
    >
      <div className="row percent">
        <progress value={percent} max={100} aria-label={title} />
        <span>{percent}%</span>
      </div>
      <p role="status">{isCanceling ? 'Stopping…' : (status ?? PDF_STAGE_TEXTS.prepare)}</p>
    </Modal>
  );
}
