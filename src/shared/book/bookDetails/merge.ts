import { same } from '../json.ts';
import type { Manifest } from '../types.ts';
import { type BookDetailsForm, type DetailKey, type FlatDetails, KEYS } from './fields.ts';
import { detailOf, detailsFromForm, formFromManifest, withDetail } from './form.ts';

/** What a save sends: the details that the writer changed, and what each was when the dialog showed it. */
export interface DetailsDiff {
  patch: Partial<FlatDetails>;
  base: Partial<FlatDetails>;
}

export function detailsDiff(start: BookDetailsForm, form: BookDetailsForm): DetailsDiff {
  const [before, after] = [detailsFromForm(start), detailsFromForm(form)];
  const changed = KEYS.filter((key) => !same(before[key], after[key]));
  const taken = (details: FlatDetails) => Object.fromEntries(changed.map((key) => [key, details[key]]));
  return { patch: taken(after), base: taken(before) };
}

export interface MergedDetails {
  apply: Partial<FlatDetails>;
  /** Details that were changed outside as well, to something else. */
  conflicts: DetailKey[];
  /** The book's details as they are now. */
  now: FlatDetails;
}

/**
 * Holds a save against the record as it is now: a detail that nobody else changed is applied, one changed outside to
 * the same value needs nothing.
 */
export function mergeDetails(m: Manifest, patch: Partial<FlatDetails>, base: Partial<FlatDetails>): MergedDetails {
  const now = detailsFromForm(formFromManifest(m));
  const apply: Partial<FlatDetails> = {};
  const conflicts: DetailKey[] = [];
  const clearsSeries = patch.series === '';
  for (const key of KEYS) {
    // A number means nothing without a series, so it neither applies nor conflicts.
    if (key === 'seriesNumber' && (clearsSeries || (!now.series && !('series' in apply)))) continue;
    if (!Object.hasOwn(patch, key)) continue;
    if (same(now[key], base[key])) apply[key] = patch[key];
    else if (!same(now[key], patch[key])) conflicts.push(key);
  }
  if (clearsSeries && 'series' in apply) apply.seriesNumber = '';
  return { apply, conflicts, now };
}

/** Applied details in the shape of the record: the parts of one field together, with its other parts as they are now. */
export function nestDetails(apply: Partial<FlatDetails>, now: FlatDetails): Record<string, unknown> {
  const nested: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(apply)) {
    const [head = '', part] = key.split('.');
    if (!part) {
      nested[key] = value;
      continue;
    }
    const others = Object.entries(now).filter(([other]) => other.startsWith(`${head}.`));
    nested[head] = {
      ...(nested[head] ?? Object.fromEntries(others.map(([other, is]) => [other.slice(head.length + 1), is]))),
      [part]: value,
    };
  }
  return nested;
}

/** The two forms of an open dialog, and the outside values of details that both the writer and others changed. */
export interface DetailsForms {
  /** What the details were when the dialog last agreed with the record; a save is measured against it. */
  start: BookDetailsForm;
  form: BookDetailsForm;
  conflicts: Partial<FlatDetails>;
}

/**
 * Takes an outside change of the record into an open dialog. A detail that the writer has not touched shows the new
 * value; `updated` names those whose value changed.
 */
export function refreshDetails({
  start,
  form,
  fresh,
}: Omit<DetailsForms, 'conflicts'> & { fresh: Manifest }): DetailsForms & { updated: DetailKey[] } {
  const theirs = formFromManifest(fresh);
  const [was, mine, now] = [start, form, theirs].map(detailsFromForm) as [FlatDetails, FlatDetails, FlatDetails];
  const result: DetailsForms & { updated: DetailKey[] } = { start, form, conflicts: {}, updated: [] };
  for (const key of KEYS) {
    const outside = structuredClone(detailOf(theirs, key));
    const changedOutside = !same(now[key], was[key]);
    const isNumber = key === 'seriesNumber';
    if (same(detailOf(form, key), detailOf(start, key))) {
      result.form = withDetail(result.form, key, outside);
      result.start = withDetail(result.start, key, outside);
      if (changedOutside && !(isNumber && !now.series)) result.updated.push(key);
    } else if (changedOutside && !(isNumber && (!mine.series || !now.series))) {
      if (same(now[key], mine[key])) result.start = withDetail(result.start, key, outside);
      else result.conflicts[key] = outside;
    }
  }
  return result;
}

/** Settles the conflicts of a dialog by the writer's values or by the outside ones. Nothing is saved by it. */
export function resolveDetails(
  { start, form, conflicts }: DetailsForms,
  keepMine: boolean,
): Omit<DetailsForms, 'conflicts'> {
  const withOutside = (into: BookDetailsForm): BookDetailsForm =>
    KEYS.filter((key) => Object.hasOwn(conflicts, key)).reduce(
      (done, key) => withDetail(done, key, conflicts[key]),
      into,
    );
  return { start: withOutside(start), form: keepMine ? form : withOutside(form) };
}
