import type { ReactNode } from 'react';
import { epubShowsIsbns, hasEbookIsbn } from '../../shared/book/epubOptions.ts';
import { EXPORT_FORMATS } from '../../shared/export/formats.ts';
import type { ExportPreview } from '../../shared/export/types.ts';
import { CopyrightPageEditor } from '../details/CopyrightPageEditor.tsx';
import { IsbnListEditor } from '../details/IsbnListEditor.tsx';
import type { useCopyrightDetails } from '../details/useCopyrightDetails.ts';
import { Check } from '../kit/Check.tsx';
import { PdfOptionsPanel } from '../pdf/PdfOptionsPanel.tsx';
import { EpubOptionsForm } from './EpubOptionsForm.tsx';
import type { Exporting, ExportView } from './exporting.ts';
import { ManuscriptOptions } from './ManuscriptOptions.tsx';
import { SeriesPageOptions } from './SeriesPageOptions.tsx';

interface FormatOptionsProps {
  bookId: string;
  exporting: Exporting;
  view: ExportView;
  preview: ExportPreview;
  details: ReturnType<typeof useCopyrightDetails>;
}

/** What can be chosen for the format in hand. */
export function FormatOptions(props: FormatOptionsProps) {
  const { exporting, view, preview } = props;
  const { format, seriesPage } = view;
  const series = preview.seriesPage && seriesPage && (
    <SeriesPageOptions series={preview.seriesPage} value={seriesPage} onChange={exporting.setSeriesPage} />
  );
  return (
    <>
      {format !== 'pdf' && <p className="small muted">{EXPORT_FORMATS.find(({ id }) => id === format)?.text}</p>}
      {format === 'epub' && <EbookOptions {...props}>{series}</EbookOptions>}
      {format === 'pdf' && <PrintOptions {...props} />}
      {format !== 'epub' && format !== 'pdf' && (
        <ManuscriptOptions view={view} preview={preview} onChange={exporting.choose} />
      )}
      {format !== 'epub' && series}
    </>
  );
}

function PrintOptions({ exporting, view, preview, details, bookId }: FormatOptionsProps) {
  const { pdf, index = null, lastBuild } = view;
  if (!pdf) return null;
  const { fonts, hasCover, book, words, chapters, fiction, openNotes } = preview;
  return (
    <PdfOptionsPanel
      value={pdf}
      change={exporting.changePdf}
      {...{ fonts, hasCover, book, words, chapters, fiction, openNotes, bookId, lastBuild, index }}
      setIndex={exporting.setIndex}
      copyrightEditor={
        details && (
          <CopyrightPageEditor
            {...details}
            preview={preview}
            stacked
            previewNote="Changes here are saved to Book details and used in every export."
          />
        )
      }
    />
  );
}

function EbookOptions({ exporting, view, preview, details, children }: FormatOptionsProps & { children: ReactNode }) {
  const { epub, pictures, size } = view;
  if (!epub) return null;
  const showsIsbns = epubShowsIsbns(details?.form ?? {}, epub);
  return (
    <EpubOptionsForm
      value={epub}
      onChange={exporting.setEpub}
      preview={preview}
      pics={pictures}
      size={size}
      onDescribe={exporting.describe}
      pcnEnabled={details?.form.pcnEnabled ?? preview.pcnEnabled}
      copyrightEditor={
        details && (
          <CopyrightPageEditor
            {...details}
            preview={preview}
            stacked
            blockOpts={{ isbns: showsIsbns }}
            previewNote="The e-book’s copyright page. Other changes here are saved to Book details and used in every export."
            isbnField={
              <fieldset className="stack wide">
                <legend className="label">ISBNs</legend>
                <Check checked={showsIsbns} onChange={(showIsbns) => exporting.setEpub({ ...epub, showIsbns })}>
                  Show ISBNs on the e-book’s copyright page
                  {!hasEbookIsbn(details.form) &&
                    ' (this book has no e-book ISBN, so they are left out unless you tick this; you can then add one)'}
                </Check>
                <IsbnListEditor
                  value={details.form.isbns}
                  onChange={(isbns) => details.put({ isbns })}
                  disabled={!showsIsbns}
                  newType="ebook"
                />
              </fieldset>
            }
          />
        )
      }
    >
      {children}
    </EpubOptionsForm>
  );
}
