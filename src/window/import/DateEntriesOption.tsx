import { formatCount } from '../app/format.ts';
import { Check } from '../kit/Check.tsx';
import type { FoundDates, ReviewChoices } from './reviewing.ts';

interface DateEntriesOptionProps {
  found: FoundDates;
  choices: ReviewChoices;
  onChange: (choices: Partial<ReviewChoices>) => void;
}

/** Offers to make the dates of a diary subheadings. */
export const DateEntriesOption = ({ found, choices, onChange }: DateEntriesOptionProps) => (
  <section className="import-option">
    <h3>Diary or journal entries</h3>
    <div className="stack">
      <p className="small muted">
        {formatCount(found.dates)} paragraphs are only a date, such as “{found.sampleDate}”
      </p>
      <Check checked={choices.dateHeadings} onChange={(dateHeadings) => onChange({ dateHeadings })}>
        Make each date a subheading, so every entry is an obvious section{' '}
        <i className="muted">(bold and centered, kept with its entry; can be used as running heads in the PDF)</i>
      </Check>
      {choices.dateHeadings && found.repeats > 0 && (
        <Check checked={choices.dateRepeats} onChange={(dateRepeats) => onChange({ dateRepeats })}>
          Also remove the {formatCount(found.repeats)} day line{found.repeats === 1 ? '' : 's'} that repeat a date right
          under it <i className="muted">(such as “{found.sampleRepeat}”)</i>
        </Check>
      )}
    </div>
  </section>
);
