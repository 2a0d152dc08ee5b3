import { useId } from 'react';
import { isPdfX, PDF_OUTPUTS, PRINT_CONDITIONS } from '../../shared/book/pdfOptions/index.ts';
import { Field, Select } from '../kit/Field.tsx';
import type { SectionProps } from './options.ts';

/** What the PDF is for: reading, a printer, an archive. */
export function PdfTypePicker({ o, set }: Pick<SectionProps, 'o' | 'set'>) {
  const name = useId();
  return (
    <>
      <fieldset className="stack pdf-type">
        <legend className="label">PDF type</legend>
        {PDF_OUTPUTS.map(({ id, label, desc }) => (
          <label key={id} className="check">
            <input type="radio" name={name} checked={o.output === id} onChange={() => set({ output: id })} />
            <span>
              <b>{label}</b> {id === 'x1a' && <span className="tag">Recommended for print</span>}
              <small className="caption">{desc}</small>
            </span>
          </label>
        ))}
      </fieldset>
      {isPdfX(o) && (
        <div className="stack printing">
          <Field label="Printing conditions">
            <Select
              value={o.printCondition}
              options={PRINT_CONDITIONS}
              onChange={(printCondition) => set({ printCondition })}
            />
          </Field>
          <p className="caption">
            Print-ready PDFs leave out draft marking, notes and the cover page. Before you order, check the file with
            your printer’s upload check (IngramSpark, KDP) or Acrobat’s Preflight.
          </p>
        </div>
      )}
      {o.output === 'pdfa' && (
        <div className="stack printing">
          <p className="caption">Archival PDFs leave out draft marking and notes.</p>
        </div>
      )}
    </>
  );
}
