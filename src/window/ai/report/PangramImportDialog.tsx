import { type ReactNode, useState } from 'react';
import {
  PANGRAM_HOST,
  PANGRAM_MISMATCH_MESSAGES,
  PANGRAM_WEBSITE,
  type PangramReport,
  parsePangramReport,
} from '../../../shared/ai/pangramReport.ts';
import type { PangramMismatch } from '../../../shared/ai/reportText.ts';
import { countWords } from '../../../shared/book/markdown/index.ts';
import { openAddress } from '../../about/LinkedText.tsx';
import { formatCount } from '../../app/format.ts';
import { ipcInvoke, messageOf } from '../../app/request.ts';
import { Icon } from '../../kit/Icon.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useWhileShown } from '../../kit/useWhileShown.ts';
import { loadPdfTextItems } from './loadPdfTextItems.ts';

interface PangramImportDialogProps {
  /** Empty for none. */
  chapterLabel: string;
  getText: () => string;
  /** Lays the report over the chapter, or says why it is not for it. */
  onImport: (report: Extract<PangramReport, { ok: true }>) => { ok: true } | PangramMismatch;
  onClose: () => void;
}

/** The way to a check without a key: out to the website, and back with its report. */
export function PangramImportDialog({ chapterLabel, getText, onImport, onClose }: PangramImportDialogProps) {
  const [text] = useState(getText);
  const [isCopied, setIsCopied] = useState(false);
  const [isWorking, setIsWorking] = useState(false);
  const [error, setError] = useState<ReactNode>();

  const finish = useWhileShown(onClose);

  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => {
        setIsCopied(true);
        setError(undefined);
      },
      (failure) => setError(`The text could not be copied: ${messageOf(failure)}`),
    );
  /** Answers why the report was not taken in; nothing when it was, or when none was picked. */
  const takeReport = async (): Promise<ReactNode> => {
    const picked = await ipcInvoke('pangram:pickReport');
    if (!picked) return undefined;
    let pages: Awaited<ReturnType<typeof loadPdfTextItems>>;
    try {
      pages = await loadPdfTextItems(picked.address);
    } catch (failure) {
      return `${picked.name} could not be read as a PDF (${messageOf(failure)}).`;
    }
    const report = parsePangramReport(pages);
    if (!report.ok) return report.error;
    const answer = onImport(report);
    if (!answer.ok) return <Mismatch {...answer} />;
    finish();
    return undefined;
  };
  const choose = async () => {
    setError(undefined);
    setIsWorking(true);
    setError(await takeReport().catch(messageOf));
    setIsWorking(false);
  };

  const footer = (
    <>
      <button type="button" className="btn" onClick={onClose}>
        Cancel
      </button>
      <button type="button" className="btn main" disabled={isWorking} onClick={choose}>
        {isWorking ? <Spinner /> : <Icon name="upload" />}
        Choose PDF report…
      </button>
    </>
  );
  return (
    <Modal title="Import a Pangram report" width={540} onClose={onClose} footer={footer}>
      <p className="message">
        Check {chapterLabel ? `“${chapterLabel}”` : 'this chapter'} on the Pangram website without an API key, then
        bring the result here as highlights.
      </p>
      <ol className="steps">
        <li>
          <p>Copy the chapter’s text ({formatCount(countWords(text))} words).</p>
          <button type="button" className="btn small" onClick={copy}>
            <Icon name={isCopied ? 'check' : 'copy'} />
            {isCopied ? 'Copied' : 'Copy chapter text'}
          </button>
        </li>
        <li>
          <p>Paste it on {PANGRAM_HOST}, run the check and download the report as PDF.</p>
          <button type="button" className="btn small" onClick={() => openAddress(PANGRAM_WEBSITE)}>
            <Icon name="external" />
            Open {PANGRAM_HOST}
          </button>
        </li>
        <li>
          <p>Choose the PDF report. It is used only if its text is this chapter’s text.</p>
        </li>
      </ol>
      {error && (
        <div className="banner danger" role="alert">
          <Icon name="alert" />
          <div>{typeof error === 'string' ? <p>{error}</p> : error}</div>
        </div>
      )}
    </Modal>
  );
}

const Mismatch = ({ reason, chapter, report }: PangramMismatch) => (
  <>
    <p>{PANGRAM_MISMATCH_MESSAGES[reason]}</p>
    <dl className="differs">
      <dt>Chapter:</dt>
      <dd>{chapter || '(no text)'}</dd>
      <dt>Report:</dt>
      <dd>{report || '(no text)'}</dd>
    </dl>
  </>
);
