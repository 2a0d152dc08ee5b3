import { type ReactNode, useId, useState } from 'react';
import type { ReferenceFormat } from '../../../shared/book/references/formats.ts';
import { SOURCE_TYPES } from '../../../shared/book/references/sources.ts';
import type { NameField, Source, SourceDate } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { Check } from '../../kit/Check.tsx';
import { Field, Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { onSingle } from '../../kit/onSingle.ts';
import { TextArea } from '../../kit/TextArea.tsx';
import { formatDate, typedDate } from '../../references/sourceDates.ts';
import { type FieldKind, fieldGroups, fieldLabel, ROLES, typeFields } from '../../references/sourceFields.ts';
import { type PersonRow, personRows, withPeople } from '../../references/sourcePeople.ts';

const TYPES = SOURCE_TYPES.map(({ id, name }) => ({ id, label: name }));

interface SourceFormProps {
  source: Source;
  format: ReferenceFormat;
  /** What the book's style prints, once it is known. */
  printed: ReadonlySet<string> | undefined;
  onChange: (source: Source) => void;
  children?: ReactNode;
}

/** All that is known of a source, as its type and the book's format have it. */
export function SourceForm({ source, format, printed, onChange, children }: SourceFormProps) {
  const { main, more } = fieldGroups(source.type, printed);
  const [showsMore, setShowsMore] = useState(() => more.some(({ variable }) => source[variable] !== undefined));
  const body = useId();

  const change = (variable: string, value: unknown) => {
    const { [variable]: _before, ...rest } = source;
    onChange((value === '' || value === null ? rest : { ...rest, [variable]: value }) as Source);
  };
  const field = (variable: string, kind: FieldKind = 'text', ending = '') => (
    <SourceField
      key={variable}
      label={`${fieldLabel(source.type, variable, format.id)}${ending}`}
      kind={kind}
      isWide={variable === 'title' || kind === 'long'}
      value={source[variable]}
      onChange={(value) => change(variable, value)}
    />
  );

  return (
    <div className="form">
      <Field label="Type">
        <Select
          value={TYPES.some(({ id }) => id === source.type) ? source.type : 'book'}
          options={TYPES}
          onChange={(type) => onChange({ ...source, type })}
        />
      </Field>
      <People source={source} onChange={onChange} />
      {main.map(({ variable, kind }) => field(variable, kind))}
      {more.length > 0 && (
        <div className="wide">
          <button
            type="button"
            className="fold"
            aria-expanded={showsMore}
            aria-controls={showsMore ? body : undefined}
            onClick={() => setShowsMore(!showsMore)}
          >
            <Icon name="chevronRight" size={13} />
            More fields
          </button>
          <p className="caption">
            (edition details, identifiers, a web address; fields {format.short} doesn’t print are kept for other
            formats)
          </p>
        </div>
      )}
      {showsMore && (
        <div id={body} className="form wide">
          {more.map(({ variable, kind, prints }) =>
            field(variable, kind, prints ? '' : ` (${format.short} doesn’t print it)`),
          )}
        </div>
      )}
      {children}
    </div>
  );
}

interface SourceFieldProps {
  label: string;
  kind: FieldKind;
  isWide: boolean;
  value: unknown;
  onChange: (value: unknown) => void;
}

const PLACEHOLDERS: Partial<Record<FieldKind, string>> = {
  date: 'such as 1697, 1697-05-12 or c. 1680',
  url: 'https://',
};

/** It shows what the writer typed, whatever is stored for it. */
function SourceField({ label, kind, isWide, value, onChange }: SourceFieldProps) {
  const [typed, setTyped] = useState(() => (kind === 'date' ? formatDate(value as SourceDate) : textOf(value)));
  const input = {
    className: 'input',
    value: typed,
    placeholder: PLACEHOLDERS[kind],
    onChange: ({ target }: { target: { value: string } }) => {
      setTyped(target.value);
      onChange(kind === 'date' ? typedDate(target.value) : target.value);
    },
  };
  return (
    <Field label={label} wide={isWide}>
      {kind === 'long' ? <TextArea rows={2} {...input} /> : <input {...input} />}
    </Field>
  );
}

const newPerson = (role: NameField): PersonRow => ({ role, family: '', given: '', literal: '', org: false });

function People({ source, onChange }: Pick<SourceFormProps, 'source' | 'onChange'>) {
  const { roles } = typeFields(source.type);
  const [rows, setRows] = useState(() => {
    const people = personRows(source);
    return people.length ? people : [newPerson(roles[0]!)];
  });
  const store = (people: PersonRow[]) => {
    setRows(people);
    onChange(withPeople(source, people));
  };
  return (
    <fieldset className="wide source-people">
      <legend className="label">People</legend>
      {rows.map((row, at) => (
        <Person
          key={at}
          row={row}
          roles={roles.includes(row.role) ? roles : [...roles, row.role]}
          onChange={(changes) => store(rows.with(at, { ...row, ...changes }))}
          onRemove={() => store(rows.toSpliced(at, 1))}
        />
      ))}
      <button type="button" className="link" onClick={() => store([...rows, newPerson(roles[0]!)])}>
        <Icon name="plus" size={13} />
        Add a name
      </button>
    </fieldset>
  );
}

interface PersonProps {
  row: PersonRow;
  roles: readonly NameField[];
  onChange: (changes: Partial<PersonRow>) => void;
  onRemove: () => void;
}

function Person({ row, roles, onChange, onRemove }: PersonProps) {
  const options = roles.map((id) => ({ id, label: ROLES.find((role) => role.id === id)?.label ?? id }));
  const part = (name: 'family' | 'given' | 'literal', label: string) => (
    <input
      className={name === 'literal' ? 'input one' : 'input'}
      aria-label={label}
      placeholder={label}
      value={row[name]}
      onChange={({ target }) => onChange({ [name]: target.value })}
    />
  );
  const turn = (org: boolean) =>
    onChange(
      org
        ? { org, literal: `${row.given} ${row.family}`.trim(), family: '', given: '' }
        : { org, family: row.literal, literal: '' },
    );
  return (
    <div className="row">
      <Select aria-label="Role" value={row.role} options={options} onChange={(role) => onChange({ role })} />
      {row.org ? (
        part('literal', 'Name of the organization')
      ) : (
        <>
          {part('family', 'Family name')}
          {part('given', 'Given names')}
        </>
      )}
      <Check title="An organization or a name in one piece" checked={row.org} onChange={turn}>
        One name
      </Check>
      <button
        type="button"
        className="icon-btn small"
        title="Remove this name"
        aria-label="Remove this name"
        onClick={onSingle(onRemove)}
      >
        <Icon name="x" size={13} />
      </button>
    </div>
  );
}
