import './import.css';
import { useState } from 'react';
import type { PdfPageCounts } from '../../shared/import/pdf/index.ts';
import { fileNameOf, formatCount } from '../app/format.ts';
import { Icon } from '../kit/Icon.tsx';
import { Modal } from '../kit/Modal.tsx';
import type { PdfChoice } from './analyzeManuscript.ts';
import { PdfAlternatives } from './PdfAlternatives.tsx';
import { PdfConvertDialog } from './PdfConvertDialog.tsx';

interface PdfCheckDialogProps {
  file: string;
  stats: PdfPageCounts;
  onChoice: (choice: PdfChoice) => void;
}

/** Tells the writer what an import of a PDF would leave out, and how to keep it. */
export function PdfCheckDialog({ file, stats, onChoice }: PdfCheckDialogProps) {
  const [isConverting, setConverting] = useState(false);
  if (isConverting)
    return (
      <PdfConvertDialog
        file={file}
        pages={stats.pages}
        onClose={() => setConverting(false)}
        onStarted={() => onChoice('converting')}
      />
    );
  return (
    <Modal
      title={`Importing “${fileNameOf(file)}”`}
      width={620}
      closeOnOverlay={false}
      onClose={() => onChoice('cancel')}
      footer={
        <>
          <button type="button" className="btn" onClick={() => onChoice('cancel')}>
            Cancel
          </button>
          {stats.textPages > 0 && (
            <button type="button" className="btn main" data-autofocus onClick={() => onChoice('import')}>
              Import the text
            </button>
          )}
        </>
      }
    >
      <div className="flow">
        <div className="banner warn" role="alert">
          <Icon name="alert" />
          <div>
            <Losses stats={stats} />
          </div>
        </div>
        <PdfAlternatives file={file} scanned={stats.scannedPages > 0} onConvert={() => setConverting(true)} />
      </div>
    </Modal>
  );
}

function Losses({ stats: { pages, textPages, scannedPages, images } }: Pick<PdfCheckDialogProps, 'stats'>) {
  if (!textPages)
    return (
      <p>
        <b>This PDF has no text to import.</b> Its {formatCount(pages)} pages are pictures of pages (a scan), so there
        is no text Marrowleaf can read.
      </p>
    );
  return (
    <>
      {scannedPages > 0 && (
        <p>
          <b>
            {formatCount(scannedPages)} of {formatCount(pages)} pages are pictures of pages (a scan)
          </b>{' '}
          with no text, so their text won’t be imported.
        </p>
      )}
      {images > 0 && (
        <p>
          <b>
            This PDF has {formatCount(images)} picture{images === 1 ? '' : 's'}.
          </b>{' '}
          Pictures in a PDF aren’t imported in this version. Add them in the editor afterwards, or import the book’s
          Word or EPUB file instead to keep them.
        </p>
      )}
    </>
  );
}
