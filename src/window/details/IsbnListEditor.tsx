import { useId } from 'react';
import { ISBN_TYPES } from '../../shared/book/copyright.ts';
import type { IsbnEntry } from '../../shared/book/types.ts';
import { EntryRows } from './EntryRows.tsx';
import { isbnWarning } from './isbnWarning.ts';
import { KindFields } from './KindFields.tsx';

interface IsbnListEditorProps {
  value: IsbnEntry[];
  onChange: (isbns: IsbnEntry[]) => void;
  disabled?: boolean;
  /** The type of every added ISBN. Without one, the first is a paperback and the others have none. */
  newType?: string;
}

/** The book's ISBNs, each with the edition that it belongs to. */
export function IsbnListEditor({ value, onChange, disabled = false, newType = '' }: IsbnListEditorProps) {
  const firstType = value.length ? '' : 'paperback';
  return (
    <EntryRows
      value={value}
      onChange={onChange}
      newRow={() => ({ type: newType || firstType, custom: '', value: '' })}
      addLabel="Add ISBN"
      removeTitle="Remove this ISBN"
      disabled={disabled}
    >
      {(isbn, change) => <IsbnFields isbn={isbn} disabled={disabled} onChange={change} />}
    </EntryRows>
  );
}

interface IsbnFieldsProps {
  isbn: IsbnEntry;
  disabled: boolean;
  onChange: (patch: Partial<IsbnEntry>) => void;
}

function IsbnFields({ isbn: { type, custom, value }, disabled, onChange }: IsbnFieldsProps) {
  const note = useId();
  const warning = isbnWarning(value);
  return (
    <>
      <KindFields
        name="ISBN type"
        options={ISBN_TYPES}
        kind={type}
        onKind={(chosen) => onChange({ type: chosen })}
        custom={custom}
        onCustom={(typed) => onChange({ custom: typed })}
        placeholder="Type, e.g. Collector’s edition"
        disabled={disabled}
      />
      <input
        className="input"
        aria-label="ISBN"
        placeholder="978-…"
        value={value}
        disabled={disabled}
        onChange={({ target }) => onChange({ value: target.value })}
        {...(warning && { title: warning, 'aria-invalid': true, 'aria-describedby': note })}
      />
      {warning && !disabled && (
        <p id={note} className="error">
          {warning}
        </p>
      )}
    </>
  );
}
