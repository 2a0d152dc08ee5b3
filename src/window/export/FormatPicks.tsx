import { EXPORT_FORMATS } from '../../shared/export/formats.ts';
import type { ExportFormat, ExportPreview } from '../../shared/export/types.ts';

interface FormatPicksProps {
  preview: ExportPreview;
  chosen: ExportFormat;
  onChoose: (format: ExportFormat) => void;
}

/** The formats to choose from. To look at another one is no change of the dialog. */
export const FormatPicks = ({ preview, chosen, onChoose }: FormatPicksProps) => (
  <fieldset className="picks" data-no-dirty>
    <legend className="unseen">Format</legend>
    {EXPORT_FORMATS.filter(({ id }) => preview.names[id]).map(({ id, label, short }) => (
      <label key={id} className="pick">
        <input
          className="unseen"
          type="radio"
          name="export-format"
          checked={id === chosen}
          onChange={() => onChoose(id)}
        />
        <span>
          {label}
          <small className="caption">{short}</small>
        </span>
      </label>
    ))}
  </fieldset>
);
