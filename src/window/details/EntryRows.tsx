import { type ReactNode, useEffect, useRef } from 'react';
import { Icon } from '../kit/Icon.tsx';
import { onSingle } from '../kit/onSingle.ts';

interface EntryRowsProps<Row> {
  value: readonly Row[];
  onChange: (rows: Row[]) => void;
  newRow: () => Row;
  addLabel: string;
  removeTitle: string;
  disabled?: boolean;
  /** The fields of one row; `change` replaces some of its parts. */
  children: (row: Row, change: (patch: Partial<Row>) => void) => ReactNode;
}

/** Entries below each other, with buttons to remove each and to add one. */
export function EntryRows<Row>({
  value,
  onChange,
  newRow,
  addLabel,
  removeTitle,
  disabled,
  children,
}: EntryRowsProps<Row>) {
  const list = useRef<HTMLDivElement>(null);
  const hasAdded = useRef(false);
  const rowCount = value.length;
  useEffect(() => {
    if (hasAdded.current) list.current?.children[rowCount - 1]?.querySelector<HTMLElement>('select, input')?.focus();
    hasAdded.current = false;
  }, [rowCount]);

  const add = () => {
    hasAdded.current = true;
    onChange([...value, newRow()]);
  };
  const remove = (at: number) => {
    if (at === rowCount - 1) list.current?.querySelector<HTMLElement>(':scope > .link')?.focus();
    onChange(value.toSpliced(at, 1));
  };
  return (
    <div ref={list} className="entry-rows">
      {value.map((row, at) => (
        <div key={at} className="entry-row">
          {children(row, (patch) => onChange(value.with(at, { ...row, ...patch })))}
          <button
            type="button"
            className="icon-btn"
            title={removeTitle}
            aria-label={removeTitle}
            disabled={disabled}
            onClick={onSingle(() => remove(at))}
          >
            <Icon name="trash" />
          </button>
        </div>
      ))}
      {!disabled && (
        <button type="button" className="link" onClick={add}>
          <Icon name="plus" size={14} />
          {addLabel}
        </button>
      )}
    </div>
  );
}
