import { useState } from 'react';
import type { DateEntrySummary } from '../../../shared/library/types.ts';
import { countOf } from '../../app/format.ts';
import { ipcInvoke } from '../../app/request.ts';
import { Check } from '../../kit/Check.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { ChapterTable, Figures, FixUpDialog } from './FixUpDialog.tsx';
import type { FixUp, FixUpProps } from './fixUp.ts';

/** Turns the dates that begin the entries of a diary into subheadings. */
export function DiaryDatesDialog(props: FixUpProps) {
  const { bookId } = props;
  return (
    <FixUpDialog {...props} title="Diary dates" width={640} scan={() => ipcInvoke('book:dates:scan', bookId)}>
      {(found, fixUp, isBusy) => <Dates {...{ found, fixUp, isBusy, bookId }} />}
    </FixUpDialog>
  );
}

interface DatesProps {
  found: DateEntrySummary;
  fixUp: FixUp<DateEntrySummary>;
  isBusy: boolean;
  bookId: string;
}

function Dates({ found, fixUp, isBusy, bookId }: DatesProps) {
  const { dates, already, repeats, chapters } = found;
  const [removes, setRemoves] = useState(false);
  const sample = chapters.find((chapter) => chapter.sample)?.sample;
  return (
    <>
      <Figures
        figures={[
          { count: dates, name: 'dates as plain lines', isWarning: true },
          { count: already, name: 'date subheadings' },
          { count: repeats, name: 'repeated day lines' },
        ]}
      />
      <p className="message">
        In a diary or journal, each entry usually starts with a line that is only a date
        {sample && ` (such as “${sample}”)`}. As subheadings, the dates stand out in the editor and the PDF (bold and
        centered, kept with the start of their entry) and can be shown in the PDF’s running heads (PDF options → Running
        heads → Current subheading). The printed Contents still lists chapters.
      </p>
      <ChapterTable
        columns={['Dates', 'Subheadings', 'Repeated']}
        rows={chapters.map((chapter) => ({
          id: chapter.id,
          heading: chapter.heading,
          counts: [chapter.dates, chapter.already, chapter.repeats.length],
        }))}
      />
      {!dates && !already && (
        <div className="banner">
          <Icon name="info" />
          <p>
            No dates were found. A date entry is a paragraph of its own that is only a date, such as “Tuesday, January
            1, 1974”, “Jan. 3”, “3 May 1974” or “1/3/74”.
          </p>
        </div>
      )}
      {repeats > 0 && <RepeatedLines found={found} removes={removes} onRemoves={setRemoves} />}
      <div className="stay row">
        <button
          type="button"
          className="btn main"
          disabled={isBusy || (!dates && !(removes && repeats))}
          onClick={() => void convert(fixUp, found, bookId, removes)}
        >
          <Icon name="check" />
          {dates ? `Make ${countOf(dates, 'date')} subheadings` : 'Remove repeated day lines'}
        </button>
        {isBusy && <Spinner />}
      </div>
    </>
  );
}

interface RepeatedLinesProps {
  found: DateEntrySummary;
  removes: boolean;
  onRemoves: (removes: boolean) => void;
}

function RepeatedLines({ found: { repeats, chapters }, removes, onRemoves }: RepeatedLinesProps) {
  const [isShown, setShown] = useState(false);
  const withLines = chapters.filter((chapter) => chapter.repeats.length);
  return (
    <div className="repeated">
      <Check checked={removes} onChange={onRemoves}>
        Also remove the day line that repeats a date ({repeats}), such as “{withLines[0]?.repeats[0]}” under its date
      </Check>
      <button type="button" className="link" aria-expanded={isShown} onClick={() => setShown(!isShown)}>
        {isShown ? 'Hide the lines' : 'Show the lines'}
      </button>
      {isShown &&
        withLines.map(({ id, heading, repeats: lines }) => (
          <p key={id} className="caption">
            <b>{heading}:</b> {lines.map((line) => `“${line}”`).join(', ')}
          </p>
        ))}
    </div>
  );
}

function convert(
  fixUp: FixUp<DateEntrySummary>,
  { dates, repeats, chapters }: DateEntrySummary,
  bookId: string,
  removeRepeats: boolean,
): Promise<void> {
  const changed = chapters.filter((chapter) => chapter.dates || (removeRepeats && chapter.repeats.length)).length;
  const extra = removeRepeats && repeats ? ` and remove ${countOf(repeats, 'repeated day line')}` : '';
  const question = {
    title: 'Make dates subheadings?',
    message: `Make ${countOf(dates, 'date')} subheadings${extra} in ${changed} chapter(s)? The previous text of each changed chapter is kept in the book folder (.backups).`,
    confirmLabel: dates ? `Make ${countOf(dates, 'subheading')}` : 'Remove them',
  };
  return fixUp.convert(question, async () => {
    const done = await ipcInvoke('book:dates:convert', bookId, { removeRepeats });
    const removed = done.removed ? `, ${countOf(done.removed, 'repeated day line')} removed` : '';
    return `${countOf(done.headings, 'subheading')} made${removed} in ${countOf(done.chapters, 'chapter')}.`;
  });
}
