import type { NameField, Source, SourceName } from '../../shared/book/types.ts';
import { objectsOf, textOf } from '../../shared/book/values.ts';
import { ROLES } from './sourceFields.ts';

/** One person of a source, as the form has them. */
interface NameRow {
  role: NameField;
  family: string;
  given: string;
  literal: string;
  /** An organization, or a name in one piece. */
  org: boolean;
}

/** The names of a source with the roles that they have, in the form's order. */
const namesOf = (source: Source): { role: NameField; name: SourceName }[] =>
  ROLES.flatMap(({ id }) => objectsOf(source[id]).map((name) => ({ role: id, name })));

const rowOf = (role: NameField, { family, given, literal }: SourceName): NameRow => ({
  role,
  family: textOf(family),
  given: textOf(given),
  literal: textOf(literal),
  org: Boolean(literal && !family),
});

const nameRows = (source: Source): NameRow[] => namesOf(source).map(({ role, name }) => rowOf(role, name));

/** The name that a row stands for, if it holds one. */
function nameOf({ org, ...row }: NameRow): SourceName | undefined {
  const [family, given, literal] = [row.family.trim(), row.given.trim(), row.literal.trim()];
  if (org) return literal ? { literal } : undefined;
  if (!family) return given ? { family: given } : undefined;
  return given ? { family, given } : { family };
}

/** A row of the form, with what else the stored name holds: "van" and "Jr.". */
export interface PersonRow extends NameRow {
  stored?: SourceName;
}

export const personRows = (source: Source): PersonRow[] =>
  namesOf(source).map(({ role, name }) => ({ ...rowOf(role, name), stored: name }));

/**
 * The source with exactly these people in the roles that the form knows. Each keeps those other parts of their name as long
 * as the family name stays.
 */
export function withPeople(source: Source, rows: readonly PersonRow[]): Source {
  const next = { ...source };
  for (const { id } of ROLES) delete next[id];
  for (const row of rows) {
    const name = storedName(row);
    if (name) next[row.role] = [...(next[row.role] ?? []), name];
  }
  return next;
}

function storedName(row: PersonRow): SourceName | undefined {
  const name = nameOf(row);
  if (!name?.family || name.family !== row.stored?.family) return name;
  const { given, literal, ...others } = row.stored;
  return { ...others, ...name };
}

const hasText = (value: unknown): boolean => textOf(value).trim() !== '';

/** Whether a source says enough to be saved. */
export const sourceComplete = (source: Source): boolean =>
  hasText(source.title) || nameRows(source).some((row) => nameOf(row) !== undefined);
