import { SERIES_NUMERALS, SERIES_ORDERS, SERIES_WORDS } from '../../../shared/book/series.ts';
import { Field, Select } from '../../kit/Field.tsx';
import { SharedCastSettings } from './SharedCastSettings.tsx';
import type { SeriesDesk } from './seriesDesk.ts';
import { exampleLine, type Series } from './seriesTexts.ts';

interface SeriesSettingsProps {
  desk: SeriesDesk;
  selected: Series;
}

/** How a series is named in its books, and what these share. */
export function SeriesSettings({ desk, selected }: SeriesSettingsProps) {
  const { id, numbering, sharedCharacters, sharedDictionary, books } = selected;
  return (
    <>
      <section className="group">
        <h3>Series line</h3>
        <div className="three">
          <Field label="Word">
            <Select
              value={numbering.word}
              options={SERIES_WORDS}
              onChange={(word) => void desk.setNumbering({ word })}
            />
          </Field>
          <Field label="Numerals">
            <Select
              value={numbering.numerals}
              options={SERIES_NUMERALS}
              onChange={(numerals) => void desk.setNumbering({ numerals })}
            />
          </Field>
          <Field label="Order">
            <Select
              value={numbering.order}
              options={SERIES_ORDERS}
              disabled={!numbering.word}
              onChange={(order) => void desk.setNumbering({ order })}
            />
          </Field>
        </div>
        <p className="caption">
          For example: <b>{exampleLine(selected)}</b>. An unnumbered book shows the series name alone.
        </p>
      </section>
      <section className="group">
        <h3>Shared by the books</h3>
        <div className="settings">
          {sharedCharacters ? (
            <p>The books share one set of characters.</p>
          ) : (
            <div>
              <span>Each book has its own characters.</span>
              <button type="button" className="btn" disabled={!books.length} onClick={() => desk.share('characters')}>
                Share characters…
              </button>
            </div>
          )}
          {sharedDictionary ? (
            <p>The books share one spell-check dictionary.</p>
          ) : (
            <div>
              <span>Each book has its own spell-check dictionary.</span>
              <button type="button" className="btn" disabled={!books.length} onClick={() => desk.share('dictionary')}>
                Share the dictionary…
              </button>
            </div>
          )}
        </div>
        <p className="caption">
          Sharing can’t be turned off again. A book taken out of the series then starts with no characters or dictionary
          words of its own.
        </p>
      </section>
      {sharedCharacters && <SharedCastSettings key={id} settings={selected} onChange={desk.changeSettings} />}
    </>
  );
}
