import type { BookDetailsForm } from '../../shared/book/bookDetails/index.ts';
import { pcnLastInvalid, previewPcn } from '../../shared/book/pcn.ts';
import type { PcnMode } from '../../shared/book/types.ts';
import type { ExportPreview } from '../../shared/export/types.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select, TextField } from '../kit/Field.tsx';
import { NumberInput } from '../kit/NumberInput.tsx';
import type { FormEdits } from './formEdits.ts';

const FORMATS: { id: PcnMode; label: string }[] = [
  { id: 'date', label: 'Date-based — YY + month letter + day + serial (e.g. 26J06A)' },
  { id: 'increment', label: 'Self-incrementing — prefix + counter (e.g. Ostrander-0001)' },
  { id: 'fixed', label: 'Fixed — the same number every time' },
];

interface ControlNumberProps {
  form: BookDetailsForm;
  edits: FormEdits;
  preview: Pick<ExportPreview, 'pcn' | 'pcnReused' | 'pcnMode'> | undefined;
}

/** The number that marks each export of the book, and how it is made. */
export function ControlNumberBox(props: ControlNumberProps) {
  const { form, edits } = props;
  return (
    <fieldset className="control-number wide" aria-label="Publisher Control Number">
      <Check checked={form.pcnEnabled} onChange={(pcnEnabled) => edits.put({ pcnEnabled })}>
        <b>Publisher Control Number</b>
        <small className="caption">
          Printed at the bottom of the copyright page and added to the export file name.
        </small>
      </Check>
      {form.pcnEnabled && <NumberForm {...props} />}
    </fieldset>
  );
}

function NumberForm({ form, edits: { put, set }, preview }: ControlNumberProps) {
  const { pcnMode, pcnReuse } = form;
  const willReuse = pcnReuse && preview?.pcnReused && preview.pcnMode === pcnMode;
  return (
    <div className="form">
      <Field label="Format" wide>
        <Select value={pcnMode} options={FORMATS} onChange={(mode) => put({ pcnMode: mode })} />
      </Field>
      {pcnMode === 'date' && (
        <TextField
          label="Last issued"
          placeholder="none yet"
          aria-invalid={pcnLastInvalid(form) || undefined}
          value={form.pcnLast}
          onChange={set('pcnLast')}
        />
      )}
      {pcnMode === 'increment' && (
        <>
          <TextField
            label="Prefix"
            wide
            placeholder="e.g. Ostrander-"
            value={form.pcnPrefix}
            onChange={set('pcnPrefix')}
          />
          <Field label="Next number">
            <NumberInput min={0} value={form.pcnNext} onChange={(pcnNext) => put({ pcnNext })} />
          </Field>
          <Field label="Minimum digits">
            <NumberInput min={0} max={12} value={form.pcnPad} onChange={(pcnPad) => put({ pcnPad })} />
          </Field>
        </>
      )}
      {pcnMode === 'fixed' && (
        <TextField
          label="Control number"
          wide
          placeholder="Any text, e.g. ORCHARD-01"
          value={form.pcnFixed}
          onChange={set('pcnFixed')}
        />
      )}
      <div className="field">
        <span>Next export</span>
        <output className="number">{previewPcn(form, preview) || '—'}</output>
      </div>
      {pcnMode !== 'fixed' && (
        <Check className="wide" checked={pcnReuse} onChange={(reuse) => put({ pcnReuse: reuse })}>
          Keep the same number while nothing has changed — exporting again in any format (PDF, DOCX, MD, TXT) reuses the
          last number until the text or book details change
        </Check>
      )}
      {willReuse && (
        <p className="caption wide">
          Nothing has changed since the last export, so the next export reuses {preview.pcn}.
        </p>
      )}
    </div>
  );
}
