import { EXPORT_FORMATS } from '../../shared/export/formats.ts';
import type { ExportFormat } from '../../shared/export/types.ts';

interface FormatPicksProps {
  chosen: ExportFormat;
  onChoose: (format: ExportFormat) => void;
}

/** The formats to choose from. To look at another one is no change of the dialog. */
export const FormatPicks = ({ chosen, onChoose }: FormatPicksProps) => (
  <fieldset className="picks" data-no-dirty>
    <legend className="unseen">Format</legend>
    {EXPORT_FORMATS.map(({ id, label, short }) => (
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
