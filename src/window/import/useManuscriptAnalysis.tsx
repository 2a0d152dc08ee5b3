import { useCallback, useEffect, useRef, useState } from 'react';
import type { PdfPageCounts } from '../../shared/import/pdf/index.ts';
import { ipcInvoke } from '../app/request.ts';
import { analyzeManuscript, type PdfChoice, type ReadingProgress } from './analyzeManuscript.ts';
import { PdfCheckDialog } from './PdfCheckDialog.tsx';
import { analyzePdf, readPdfInWindow } from './readPdf.ts';

interface PendingCheck {
  file: string;
  counts: PdfPageCounts;
  resolve: (choice: PdfChoice) => void;
}

/**
 * Has manuscripts read for a dialog. While there is a `dialog`, it takes the place of everything else: it asks the writer
 * about a PDF.
 */
export function useManuscriptAnalysis() {
  const [reading, setReading] = useState<ReadingProgress>();
  const [pending, setPending] = useState<PendingCheck>();
  const closing = useRef(new AbortController());
  useEffect(() => {
    closing.current = new AbortController();
    return () => {
      closing.current.abort();
      void ipcInvoke('import:stop');
    };
  }, []);

  const analyze = useCallback(
    (file: string) =>
      analyzeManuscript(file, {
        ...{ analyzePdf, readPdf: readPdfInWindow, signal: closing.current.signal, onReading: setReading },
        analyze: (path) => ipcInvoke('import:analyze', path),
        check: (path, counts) => new Promise((resolve) => setPending({ file: path, counts, resolve })),
      }),
    [],
  );
  const choose = (choice: PdfChoice) => {
    setPending(undefined);
    pending?.resolve(choice);
  };
  const dialog = pending && <PdfCheckDialog file={pending.file} stats={pending.counts} onChoice={choose} />;
  return { analyze, dialog, reading };
}
