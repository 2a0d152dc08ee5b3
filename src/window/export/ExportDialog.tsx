import './export.css';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { undescribedPictures } from '../../shared/book/epubOptions.ts';
import type { ExportFormat, ExportResult } from '../../shared/export/types.ts';
import { useApp } from '../app/context.ts';
import type { Unsaved } from '../app/flush.ts';
import { ipcInvoke } from '../app/request.ts';
import { useIpcEvent } from '../app/useIpcEvent.ts';
import { useUnfinished } from '../app/useUnfinished.ts';
import { useCopyrightDetails } from '../details/useCopyrightDetails.ts';
import { Icon } from '../kit/Icon.tsx';
import { Modal } from '../kit/Modal.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useToast } from '../kit/toast.ts';
import { useLatest } from '../kit/useLatest.ts';
import { ExportSummary } from './ExportSummary.tsx';
import { Exporting, type ExportView } from './exporting.ts';
import { FormatOptions } from './FormatOptions.tsx';
import { FormatPicks } from './FormatPicks.tsx';
import { PdfCreatedDialog } from './PdfCreatedDialog.tsx';
import { PdfProgressDialog } from './PdfProgressDialog.tsx';
import { PictureCheckDialog } from './PictureCheckDialog.tsx';
import { PictureDescriptionsDialog } from './PictureDescriptionsDialog.tsx';

export interface ExportDialogProps {
  bookId: string;
  onClose: () => void;
  /** Saves what is open before the book is read; answers what could not be saved. */
  beforeExport?: () => Promise<readonly Unsaved[]>;
  /** Offers this format alone. */
  only?: ExportFormat;
  title?: string;
  /** Takes the result; the dialog then stays. */
  onExported?: (result: ExportResult) => void;
  /** Marks the file's name as a backup of that day: "2026-12-24". */
  backupDate?: string;
}

/** The window's one place to export a book. */
export function ExportDialog({ title = 'Export book', only, backupDate, ...props }: ExportDialogProps) {
  const { bookId, onClose } = props;
  const app = useApp();
  const toast = useToast();
  const details = useCopyrightDetails(bookId);
  const latest = useLatest({ app, details, props });

  const [exporting] = useState(
    () =>
      new Exporting(
        {
          ...{ bookId, toast, request: ipcInvoke },
          settings: () => latest.current.app.settings,
          reloadSettings: () => latest.current.app.reloadSettings(),
          saveSettings: (changes) => latest.current.app.saveSettings(changes),
          saveDetails: async () => (await latest.current.details?.save()) ?? false,
          beforeExport: async () => (await latest.current.props.beforeExport?.()) ?? [],
          onExported: props.onExported && ((result) => latest.current.props.onExported?.(result)),
          onClose: () => latest.current.props.onClose(),
        },
        { only, backupDate },
      ),
  );
  useEffect(() => {
    void exporting.open();
    return () => exporting.close();
  }, [exporting]);
  useIpcEvent('export:progress', exporting.takeProgress);
  const view = useSyncExternalStore(exporting.subscribe, exporting.getView);
  const { preview, format, busy, seriesPage } = view;
  useUnfinished('the copyright page that you are writing', () => details?.isChanged ?? false);
  useUnfinished(
    'the text about the series that you are writing',
    () => seriesPage?.blurb !== preview?.seriesPage?.page.blurb,
  );

  const options = preview && <FormatOptions {...{ bookId, exporting, view, preview, details }} />;
  const summary = preview && <ExportSummary preview={preview} format={format} backupDate={backupDate} />;
  return (
    <>
      <Modal
        title={title}
        width={only ? 560 : 1120}
        className={only ? 'export-one' : 'export'}
        hasPanes={!only && preview !== undefined}
        onClose={busy ? undefined : onClose}
        closeOnOverlay={!busy}
        {...(!exporting.isChanged && !details?.isChanged && { dirty: false })}
        footer={
          <>
            {busy === 'export' && format !== 'pdf' && (
              <p className="caption row" role="status">
                <Spinner /> Exporting…
              </p>
            )}
            <button type="button" className="btn" disabled={busy !== undefined} onClick={onClose}>
              Cancel
            </button>
            {format === 'pdf' && (
              <button
                type="button"
                className="btn"
                disabled={!preview}
                aria-disabled={busy !== undefined}
                onClick={() => void exporting.preview()}
              >
                <Icon name="eye" />
                Preview
              </button>
            )}
            <button
              type="button"
              className="btn main"
              disabled={!preview}
              aria-disabled={busy !== undefined} // it keeps the focus, and the writer their place
              onClick={() => void exporting.run()}
            >
              <Icon name="download" />
              Export…
            </button>
          </>
        }
      >
        {!preview && <Spinner size={24} />}
        {preview && !only && (
          <>
            <div inert={busy !== undefined}>
              <FormatPicks chosen={format} onChoose={(chosen) => exporting.choose({ format: chosen })} />
              {summary}
            </div>
            <div key={format} className="flow" inert={busy !== undefined}>
              {options}
            </div>
          </>
        )}
        {preview && only && (
          <div className="flow" inert={busy !== undefined}>
            {options}
            {summary}
          </div>
        )}
      </Modal>
      <ExportQuestions exporting={exporting} view={view} bookId={bookId} />
    </>
  );
}

interface ExportQuestionsProps {
  exporting: Exporting;
  view: ExportView;
  bookId: string;
}

/** The dialogs that an export brings up over its options. */
function ExportQuestions({ exporting, view, bookId }: ExportQuestionsProps) {
  const { busy, format, progress, asks, pictures, created } = view;
  const hasProgress = busy === 'preview' || (busy === 'export' && format === 'pdf');
  if (hasProgress && progress)
    return <PdfProgressDialog isPreview={busy === 'preview'} {...progress} onCancel={exporting.cancelBuild} />;
  if (created) return <PdfCreatedDialog file={created} onAnswer={exporting.reveal} />;
  if (!asks || !pictures) return null;
  if (asks === 'check')
    return (
      <PictureCheckDialog
        count={undescribedPictures(pictures.pictures, pictures.descriptions).length}
        onCancel={exporting.backToOptions}
        onExport={() => void exporting.run({ isSettled: true })}
        onDescribe={exporting.describeAndExport}
      />
    );
  return (
    <PictureDescriptionsDialog
      bookId={bookId}
      data={pictures}
      saveLabel={asks === 'describeAndExport' ? 'Save and export' : 'Save'}
      onCancel={exporting.backToOptions}
      onSaved={exporting.takeDescriptions}
    />
  );
}
