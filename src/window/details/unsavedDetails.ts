import type { Manifest } from '../../shared/book/types.ts';
import { type DetailsDialogState, isDirty, startEditing, takeInRecord } from './detailsState.ts';

/**
 * What was typed into a book's details when the window closed over them. It was never saved, so it does not go into the
 * book; it waits for the dialog to be opened again.
 */
const keyOf = (bookId: string) => `marrowleaf.details.${bookId}`;

export function keepDetails(bookId: string, state: DetailsDialogState): void {
  if (isDirty(state)) localStorage.setItem(keyOf(bookId), JSON.stringify(state));
  else forgetDetails(bookId); // what came back from an earlier time may have been taken back since
}

export const forgetDetails = (bookId: string): void => localStorage.removeItem(keyOf(bookId));

/** The kept details, next to what the book's record has become since; nothing when that says the same. */
export function keptDetails(bookId: string, manifest: Manifest): DetailsDialogState | undefined {
  const kept = localStorage.getItem(keyOf(bookId));
  if (!kept) return undefined;
  const { form, start } = JSON.parse(kept) as DetailsDialogState;
  const now = startEditing(manifest);
  // A later version may know details that this form did not have.
  const state = { ...now, form: { ...now.form, ...form }, start: { ...now.start, ...start } };
  const details = takeInRecord(state, manifest);
  return isDirty(details) ? details : undefined;
}
