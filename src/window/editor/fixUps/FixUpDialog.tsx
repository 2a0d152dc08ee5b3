import './fixUps.css';
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react';
import { useDialogs } from '../../kit/dialogService.ts';
import { Modal } from '../../kit/Modal.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { useToast } from '../../kit/toast.ts';
import { useWhileShown } from '../../kit/useWhileShown.ts';
import { FixUp, type FixUpProps } from './fixUp.ts';

interface FixUpDialogProps<Found> extends FixUpProps {
  title: string;
  width: number;
  scan: () => Promise<Found>;
  children: (found: Found, fixUp: FixUp<Found>, isBusy: boolean) => ReactNode;
}

/** Searches the book when it opens, and again after each change; it stays open. */
export function FixUpDialog<Found>({ title, width, scan, children, ...props }: FixUpDialogProps<Found>) {
  const dialogs = useDialogs();
  const toast = useToast();
  const onClose = useWhileShown(props.onClose);
  const [fixUp] = useState(() => new FixUp(scan, { ...props, onClose, dialogs, toast }));
  const { found, isBusy } = useSyncExternalStore(fixUp.subscribe, fixUp.getView);
  useEffect(() => void fixUp.search(), [fixUp]);
  return (
    <Modal
      title={title}
      width={width}
      className="fix-up"
      dirty={false}
      onClose={props.onClose}
      footer={
        <button type="button" className="btn" onClick={props.onClose}>
          Close
        </button>
      }
    >
      {found ? (
        children(found, fixUp, isBusy)
      ) : (
        <div className="waiting" role="status">
          <Spinner />
          Searching the manuscript…
        </div>
      )}
    </Modal>
  );
}

interface FiguresProps {
  figures: { count: number; name: ReactNode; isWarning?: boolean }[];
}

/** A few counts over the whole book. */
export const Figures = ({ figures }: FiguresProps) => (
  <dl className="figures">
    {figures.map(({ count, name, isWarning }, at) => (
      <div key={at} className={isWarning && count ? 'warn' : undefined}>
        <dd>{count}</dd>
        <dt>{name}</dt>
      </div>
    ))}
  </dl>
);

interface ChapterTableProps {
  columns: string[];
  /** Counts in the order of the columns. The first one is what is to be mended. */
  rows: { id: string; heading: string; counts: number[] }[];
}

export const ChapterTable = ({ columns, rows }: ChapterTableProps) =>
  rows.length > 0 && (
    <table className="table">
      <thead>
        <tr>
          {['Chapter', ...columns].map((column) => (
            <th key={column} scope="col">
              {column}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(({ id, heading, counts }) => (
          <tr key={id}>
            <th scope="row">{heading}</th>
            {counts.map((count, at) => (
              <td key={columns[at]} className={at === 0 && count ? 'warn' : undefined}>
                {count}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
