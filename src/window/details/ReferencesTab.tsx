import {
  BACK_PLACES,
  formatSummary,
  MARKERS,
  NOTES_TITLE,
  PLACEMENTS,
  REFERENCE_FORMATS,
  referenceWarnings,
  TITLE_MAX,
} from '../../shared/book/references/index.ts';
import type { ReferenceSettings } from '../../shared/book/types.ts';
import type { ReferenceCount } from '../../shared/references/types.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select, TextField } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { NoteNumberingSelect } from './NoteNumberingSelect.tsx';
import {
  type BackSection,
  leftOutText,
  placePatch,
  type ReferenceChoices,
  referenceChoices,
} from './referenceChoices.ts';

interface ReferencesTabProps {
  value: ReferenceSettings;
  onChange: (patch: Partial<ReferenceSettings>) => void;
  /** The sections of the back matter, in book order. */
  back: BackSection[];
  counts?: ReferenceCount | undefined;
}

type SectionProps = ReferencesTabProps & { choices: ReferenceChoices };

const FORMATS = REFERENCE_FORMATS.map(({ id, name }) => ({ id, label: name }));

/** How the book cites its sources and prints its notes. */
export function ReferencesTab(props: ReferencesTabProps) {
  const { value, onChange, back } = props;
  const choices = referenceChoices(value, back);
  return (
    <div className="references">
      <div>
        <Field label="Reference format">
          <Select value={value.format} options={FORMATS} onChange={(format) => onChange({ format })} />
        </Field>
        <p className="caption">{formatSummary(value.format)} The format applies to both citations and notes.</p>
      </div>
      <Citations {...props} choices={choices} />
      <Notes {...props} choices={choices} />
      {referenceWarnings(value).map((warning) => (
        <div key={warning} className="banner warn" role="status">
          <Icon name="alert" />
          <p>{warning}</p>
        </div>
      ))}
      <BackMatter {...props} choices={choices} />
    </div>
  );
}

function Citations({ value, onChange, counts, choices }: SectionProps) {
  const { plan, areCitationsNotes, citationNumbering, sourcesGroupedBy } = choices;
  const { format, citations, shared } = plan;
  const leftOut = citations.on ? '' : leftOutText(counts?.citations, 'citation');
  return (
    <section>
      <Check checked={value.citations} onChange={(on) => onChange({ citations: on })}>
        <b>Use citations</b>
      </Check>
      <fieldset className="form" disabled={!citations.on} aria-label="Citations">
        {areCitationsNotes ? (
          <Field label="Place the citation notes">
            <Select
              value={value.citationPlacement}
              options={PLACEMENTS}
              onChange={(citationPlacement) => onChange({ citationPlacement })}
            />
          </Field>
        ) : (
          <p className="caption wide">{format.short} citations go in the text, so they have no place to choose.</p>
        )}
        {shared && (
          <p className="caption">
            Citation notes and notes go in the same place, so they are numbered together (see Notes).
          </p>
        )}
        {citationNumbering && (
          <NoteNumberingSelect
            {...citationNumbering}
            {...(citations.group === 'numeric' && { label: 'Number the sources again from 1 on each' })}
            onChange={(unit) => onChange({ citationNumbering: unit })}
          />
        )}
        {sourcesGroupedBy && (
          <p className="caption">The list of sources is then grouped by {sourcesGroupedBy}, to match.</p>
        )}
        <Check
          className="wide"
          checked={citations.list}
          disabled={!areCitationsNotes}
          onChange={(citationList) => onChange({ citationList })}
        >
          Add a list of the sources cited to the back matter
          {!areCitationsNotes && (
            <span className="muted"> (always with {format.short}: its citations point to the list)</span>
          )}
        </Check>
        <TextField
          label="Title of the list"
          maxLength={TITLE_MAX}
          placeholder={format.listTitle}
          disabled={!citations.list}
          value={value.citationListTitle}
          onChange={({ target }) => onChange({ citationListTitle: target.value })}
        />
      </fieldset>
      {leftOut && <p className="caption">{leftOut}</p>}
    </section>
  );
}

function Notes({ value, onChange, counts, choices: { plan, noteNumbering } }: SectionProps) {
  const leftOut = plan.notes.on ? '' : leftOutText(counts?.notes, 'note');
  return (
    <section>
      <Check checked={value.notes} onChange={(on) => onChange({ notes: on })}>
        <b>Use notes</b> <span className="muted">(footnotes or endnotes you write for the reader)</span>
      </Check>
      <fieldset className="form" disabled={!plan.notes.on} aria-label="Notes">
        <Field label="Place the notes">
          <Select
            value={value.notePlacement}
            options={PLACEMENTS}
            onChange={(notePlacement) => onChange({ notePlacement })}
          />
        </Field>
        <NoteNumberingSelect {...noteNumbering} onChange={(unit) => onChange({ noteNumbering: unit })} />
        <Field label="Markers">
          <Select value={value.noteMarkers} options={MARKERS} onChange={(noteMarkers) => onChange({ noteMarkers })} />
        </Field>
        {plan.shared && (
          <p className="caption wide">
            Notes and citation notes are one series of notes here: these settings number both.
          </p>
        )}
        {noteNumbering.value === 'page' && (
          <p className="caption wide">
            In the editor and in e-books, “page” numbers the notes by chapter: only the PDF has pages.
          </p>
        )}
      </fieldset>
      {leftOut && <p className="caption">{leftOut}</p>}
    </section>
  );
}

function BackMatter({ value, onChange, back, choices }: SectionProps) {
  const { usesBackMatter, hasNotesSection, place, after } = choices;
  const places = BACK_PLACES.map((option) =>
    option.id === 'after' ? { ...option, label: 'After a back-matter section', disabled: !back.length } : option,
  );
  return (
    <section>
      <b>In the back matter</b>
      <p className="caption">
        The Notes section (for notes placed in the back matter) and the list of sources are made when you export, and
        both are listed in the contents.
      </p>
      <fieldset className="form" disabled={!usesBackMatter} aria-label="In the back matter">
        <Field label="Place them">
          <Select
            value={place}
            options={places}
            onChange={(chosen) => onChange(placePatch(chosen, value.after, back))}
          />
        </Field>
        {place === 'after' && (
          <Field label="After">
            <Select
              value={after}
              options={back.map(({ id, title }) => ({ id, label: title || 'Untitled' }))}
              onChange={(id) => onChange({ after: id })}
            />
          </Field>
        )}
        {hasNotesSection && (
          <TextField
            label="Title of the Notes section"
            maxLength={TITLE_MAX}
            placeholder={NOTES_TITLE}
            value={value.notesTitle}
            onChange={({ target }) => onChange({ notesTitle: target.value })}
          />
        )}
      </fieldset>
    </section>
  );
}
