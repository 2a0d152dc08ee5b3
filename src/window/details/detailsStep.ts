import type { BookDetailsForm } from '../../shared/book/bookDetails/index.ts';
import type { DetailsDialogState } from './detailsState.ts';
import type { Proceed } from './openDetails.ts';

/** A detail that was found elsewhere, for the writer to take over. */
export interface DetailsHint {
  label: string;
  value: string;
  differs(form: BookDetailsForm): boolean;
  patch(form: BookDetailsForm): Partial<BookDetailsForm>;
}

/** Makes the Book details dialog a step of a longer way, which saves the details itself. */
export interface BookDetailsStep {
  title: string;
  /** A paragraph above everything else. */
  intro: string;
  hints: DetailsHint[];
  /** What `onBack` was given when the writer left this step before. */
  draft?: DetailsDialogState | undefined;
  proceedLabel: string;
  onProceed: Proceed;
  onBack(state: DetailsDialogState): void;
}
