import './import.css';
import { useEffect } from 'react';
import { useApp } from '../app/context.ts';
import { takePrintedLines } from '../editor/printedLines.ts';
import { Icon } from '../kit/Icon.tsx';
import { DateEntriesOption } from './DateEntriesOption.tsx';
import { foundDetailsLine } from './foundDetails.ts';
import { ImportPicturesPanel } from './ImportPicturesPanel.tsx';
import type { Reviewing } from './reviewing.ts';
import { SectionTable } from './SectionTable.tsx';
import type { ShownReview } from './useImportReview.ts';

interface ImportReviewProps {
  reviewing: Reviewing;
  review: ShownReview;
  /** Tells of the details found in the file. */
  metaNote?: boolean;
}

const CONFIDENCE = {
  high: 'Chapters were detected with high confidence.',
  medium: 'Chapters were detected, but some breaks need checking.',
  low: 'Chapter breaks could not be detected reliably.',
};

/** What was found in a manuscript, for the writer to put right. */
export function ImportReview({ reviewing, review, metaNote = true }: ImportReviewProps) {
  const { analysis, rows, labels, found } = review;
  const { smartQuotes } = useApp().settings;
  useEffect(() => takePrintedLines(smartQuotes), [smartQuotes]);
  if (!analysis) return null;
  return (
    <>
      <FoundBanner review={review} metaNote={metaNote} />
      {analysis.images.length > 0 && <ImportPicturesPanel reviewing={reviewing} review={review} />}
      {found && <DateEntriesOption found={found} choices={review} onChange={reviewing.choose} />}
      <SectionTable reviewing={reviewing} rows={rows} labels={labels} />
    </>
  );
}

function FoundBanner({ review: { analysis, rows }, metaNote }: { review: ShownReview; metaNote: boolean }) {
  const { confidence, warnings, format, meta } = analysis!;
  const flagged = rows.filter((row) => row.warnings.length).length;
  const isFine = confidence === 'high' && !flagged;
  const details = metaNote && foundDetailsLine(meta);
  return (
    <div className={`banner ${isFine ? 'ok' : 'warn'}`}>
      <Icon name={isFine ? 'check' : 'alert'} />
      <div>
        <p>
          Please verify the chapters below. {CONFIDENCE[confidence]}
          {flagged > 0 && ` ${flagged} ${flagged === 1 ? 'section is' : 'sections are'} flagged.`}
        </p>
        {warnings.map((warning) => (
          <p key={warning}>{warning}</p>
        ))}
        {details && (
          <p className="small">
            Found in the {format === 'epub' ? 'e-book' : 'manuscript'}: {details} (saved to Book details).
          </p>
        )}
      </div>
    </div>
  );
}
