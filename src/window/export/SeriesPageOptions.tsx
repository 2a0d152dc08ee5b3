import { SERIES_PAGE_PLACES } from '../../shared/export/formats.ts';
import type { ExportPreview, SeriesPageSettings } from '../../shared/export/types.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select } from '../kit/Field.tsx';
import { TextArea } from '../kit/TextArea.tsx';

interface SeriesPageOptionsProps {
  series: NonNullable<ExportPreview['seriesPage']>;
  value: SeriesPageSettings;
  onChange: (changes: Partial<SeriesPageSettings>) => void;
}

const PLACES = SERIES_PAGE_PLACES.map(({ id, label, hint }) => ({ id, label: `${label} (${hint})` }));
const LONGEST_TEXT = 2000;

/** The page about its series that a book's exports can have. Its settings are the series'. */
export function SeriesPageOptions({ series: { name, books }, value, onChange }: SeriesPageOptionsProps) {
  return (
    <section className="stack">
      <Check checked={value.enabled} onChange={(enabled) => onChange({ enabled })}>
        Add a series page for {name}
      </Check>
      {value.enabled && (
        <div className="form indent">
          <Field label="Place it in" wide>
            <Select value={value.place} options={PLACES} onChange={(place) => onChange({ place })} />
          </Field>
          <Check className="wide" checked={value.toc} onChange={(toc) => onChange({ toc })}>
            List it in the contents <i className="muted">(PDF and e-book)</i>
          </Check>
          <Field
            wide
            label={
              <>
                Text at the top of the page <i>(optional)</i>
              </>
            }
          >
            <TextArea
              className="input"
              rows={3}
              maxLength={LONGEST_TEXT}
              placeholder={`For example: The books of ${name}, in reading order.`}
              value={value.blurb}
              onChange={({ target }) => onChange({ blurb: target.value })}
            />
          </Field>
          <p className="caption wide">
            The page lists the {books === 1 ? 'book' : 'books'} of the series in reading order. These settings are saved
            with the series, so {books === 1 ? 'every book' : `the ${books} books`} in {name}{' '}
            {books === 1 ? 'gets' : 'get'} the same page.
          </p>
        </div>
      )}
    </section>
  );
}
