import { memo } from 'react';
import { formatCount } from '../app/format.ts';
import { PRINTED_LINE } from '../editor/printedLines.ts';
import { Icon } from '../kit/Icon.tsx';
import type { Reviewing } from './reviewing.ts';
import { IMPORT_KINDS, type ImportKind, kindOf, type ReviewRow } from './reviewRows.ts';

const COLUMNS = ['#', 'Import as', 'Title', 'Number', 'Words', 'Starts with'];
const ROW_CLASSES: Partial<Record<ReviewRow['kind'], string>> = { skip: 'skipped', merge: 'merged', part: 'part' };

interface SectionTableProps {
  reviewing: Reviewing;
  rows: readonly ReviewRow[];
  labels: readonly string[];
}

/** The sections found, each of which the writer can put right. */
export const SectionTable = ({ reviewing, rows, labels }: SectionTableProps) => (
  <table className="sections">
    <thead>
      <tr>
        {COLUMNS.map((column) => (
          <th key={column} scope="col">
            {column}
          </th>
        ))}
      </tr>
    </thead>
    <tbody>
      {rows.map((row, at) => (
        <SectionRow key={row.id} position={at + 1} row={row} label={labels[at]!} reviewing={reviewing} />
      ))}
    </tbody>
  </table>
);

interface SectionRowProps {
  /** From 1. */
  position: number;
  row: ReviewRow;
  label: string;
  reviewing: Reviewing;
}

/** Drawn again only when it has changed itself: a manuscript can have a thousand sections. */
const SectionRow = memo(({ position, row, label, reviewing }: SectionRowProps) => {
  const { id, kind, title, numbering, words, warnings } = row;
  const choice = kindOf(row);
  return (
    <tr className={`${ROW_CLASSES[kind] ?? ''} ${warnings.length ? 'flagged' : ''}`}>
      <td>{position}</td>
      <td>
        <select
          className="btn quiet small"
          aria-label="Import as"
          value={choice}
          onChange={({ target }) => reviewing.setKind(id, target.value as ImportKind)}
        >
          {IMPORT_KINDS.filter((offered) => offered.id !== 'merge' || position > 1).map((offered) => (
            <option key={offered.id} value={offered.id}>
              {offered.label}
            </option>
          ))}
        </select>
        {kind === 'part' && (
          <select
            className="btn quiet small"
            title="How chapters in this part are numbered"
            aria-label="How chapters in this part are numbered"
            value={numbering}
            onChange={({ target }) => reviewing.setNumbering(id, target.value as ReviewRow['numbering'])}
          >
            <option value="global">Continue chapter numbers</option>
            <option value="independent">Restart at 1 in this part</option>
          </select>
        )}
      </td>
      <td>
        <input
          aria-label="Title"
          {...PRINTED_LINE}
          value={title}
          placeholder={choice === 'chapter' ? '(no title)' : 'Title'}
          disabled={kind === 'skip' || kind === 'merge'}
          onChange={({ target }) => reviewing.setTitle(id, target.value)}
        />
      </td>
      <td>{label}</td>
      <td>{formatCount(words)}</td>
      <SectionStart row={row} />
    </tr>
  );
});

const SectionStart = ({ row: { warnings, note, headingText, preview } }: { row: ReviewRow }) => (
  <td className="start cut" title={preview}>
    {warnings.map((warning) => (
      <span key={warning} className="flag">
        <Icon name="alert" className="tiny" />
        {warning}
      </span>
    ))}
    {note && (
      <>
        <i>{note}</i>.{' '}
      </>
    )}
    {headingText && (
      <>
        <b>{headingText}</b> ·{' '}
      </>
    )}
    {preview || '(empty)'}
  </td>
);
