import { formatCount } from '../app/format.ts';
import { Modal } from '../kit/Modal.tsx';
import { Spinner } from '../kit/Spinner.tsx';

interface ImportProgressDialogProps {
  step: string;
  title?: string;
  /** How far a PDF has been read. */
  reading?: { page: number; pages: number } | undefined;
  onClose: () => void;
}

/** Shown until the manuscript has been read. */
export const ImportProgressDialog = ({
  step,
  title = 'Import manuscript',
  reading,
  onClose,
}: ImportProgressDialogProps) => (
  <Modal title={title} width={420} onClose={onClose} closeOnOverlay={false}>
    <p className="waiting" role="status">
      <Spinner />
      {waitingText(step, reading)}
    </p>
  </Modal>
);

function waitingText(step: string, reading: ImportProgressDialogProps['reading']): string {
  if (step === 'picking') return 'Choose a .docx, .doc, .odt, .epub, .pdf, .md or .txt file…';
  if (!reading) return 'Reading the manuscript and finding chapters…';
  if (!reading.pages) return 'Opening the PDF…';
  return `Reading the PDF: page ${formatCount(reading.page)} of ${formatCount(reading.pages)}…`;
}
