import { backupName } from '../../shared/export/formats.ts';
import type { ExportFormat, ExportPreview } from '../../shared/export/types.ts';

interface ExportSummaryProps {
  preview: ExportPreview;
  format: ExportFormat;
  backupDate: string | undefined;
}

/** What the export is called and carries, before it is made. */
export function ExportSummary({ preview, format, backupDate }: ExportSummaryProps) {
  const { names, pcn, pcnReused, pcnEnabled, hasCopyright } = preview;
  const name = names[format];
  return (
    <dl className="pairs">
      <div>
        <dt>File name</dt>
        <dd>{backupDate ? backupName(name, backupDate) : name}</dd>
      </div>
      <div>
        <dt>Publisher Control Number</dt>
        <dd>
          {pcnEnabled
            ? `${pcn || '(not set)'}${pcn && pcnReused ? ' — unchanged since the last export' : ''}`
            : 'Off for this book'}
        </dd>
      </div>
      <div>
        <dt>Copyright page</dt>
        <dd>
          {hasCopyright
            ? `Included${pcnEnabled ? ' (with PCN at the bottom)' : ''}`
            : 'Not included — add details in Book details → Copyright page'}
        </dd>
      </div>
    </dl>
  );
}
