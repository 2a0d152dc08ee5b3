import {
  type BookDetailsForm,
  type DetailKey,
  type DetailsForms,
  type DetailTab,
  describeDetail,
  detailNames,
  detailOf,
  detailsDiff,
  FIELDS,
  type FlatDetails,
  formFromManifest,
  refreshDetails,
  resolveDetails,
  same,
} from '../../shared/book/bookDetails/index.ts';
import { PCN_FORMAT_MESSAGE, pcnLastInvalid } from '../../shared/book/pcn.ts';
import { seriesNumberFault } from '../../shared/book/series.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';

/** What the writer is doing with a book's details, while others may change the book's record. */
export interface DetailsDialogState extends DetailsForms {
  /** Details that were just changed outside and taken in, in the order in which they were reported. */
  notice: DetailKey[];
  /** Rises with everything that an outside change did to the form. */
  rev: number;
}

export function startEditing(manifest: Manifest): DetailsDialogState {
  const form = formFromManifest(manifest);
  return { form, start: structuredClone(form), conflicts: {}, notice: [], rev: 0 };
}

export const isDirty = ({ start, form }: DetailsDialogState): boolean =>
  Object.keys(detailsDiff(start, form).patch).length > 0;

export const hasConflicts = ({ conflicts }: Pick<DetailsForms, 'conflicts'>): boolean =>
  Object.keys(conflicts).length > 0;

/** The state after the book's record was changed outside. */
export function takeInRecord(state: DetailsDialogState, fresh: Manifest): DetailsDialogState {
  const { updated, ...forms } = refreshDetails({ ...state, fresh });
  const isNews = updated.length > 0 || !same(forms.conflicts, state.conflicts);
  return {
    ...forms,
    notice: [...new Set([...state.notice, ...updated])],
    rev: isNews ? state.rev + 1 : state.rev,
  };
}

export const settleConflicts = (state: DetailsDialogState, keepMine: boolean): DetailsDialogState => ({
  ...state,
  ...resolveDetails(state, keepMine),
  conflicts: {},
});

export interface Conflict {
  key: DetailKey;
  label: string;
  mine: string;
  theirs: string;
}

/** Both versions of every detail that was changed here and outside, as the writer would recognize them. */
export const conflictsOf = ({ form, conflicts }: Pick<DetailsForms, 'form' | 'conflicts'>): Conflict[] =>
  FIELDS.filter(({ key }) => Object.hasOwn(conflicts, key)).map(({ key, label }) => ({
    key,
    label,
    mine: describeDetail(key, detailOf(form, key)),
    theirs: describeDetail(key, conflicts[key]),
  }));

const OUTSIDE = 'outside Marrowleaf, for example by an AI assistant or on another computer.';

export const noticeText = (keys: readonly DetailKey[]): string =>
  keys.length === 1
    ? `${detailNames(keys)} was just changed ${OUTSIDE} The new detail is shown below.`
    : `${detailNames(keys)} were just changed ${OUTSIDE} The new details are shown below.`;

export const conflictText = (count: number): string =>
  `While you were editing, ${count === 1 ? 'this detail was' : 'these details were'} also changed ${OUTSIDE} Which version do you want to keep?`;

/** Why a save cannot be sent, and the tab that holds the reason. */
interface SaveFault {
  message: string;
  tab?: DetailTab;
}

/** The control number that the date form cannot go on from; one that has been there before does not hold up a save. */
export const hasBadNumber = (form: BookDetailsForm, patch: Partial<FlatDetails>): boolean =>
  pcnLastInvalid(form) && ('pcnLast' in patch || 'pcnMode' in patch);

export function saveFault(form: BookDetailsForm, patch: Partial<FlatDetails>): SaveFault | undefined {
  if (patch.title === '') return { message: 'The title cannot be empty.', tab: 'details' };
  if (hasBadNumber(form, patch)) return { message: PCN_FORMAT_MESSAGE, tab: 'copyright' };
  const message = seriesNumberFault(textOf(patch.seriesNumber));
  return message ? { message, tab: 'details' } : undefined;
}
