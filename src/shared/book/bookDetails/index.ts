/** The details of a book as its dialog edits them, and how a save and an outside change of them merge. */
export { same } from '../json.ts';
export * from './choices.ts';
export { describeDetail, detailNames } from './describe.ts';
export { type BookDetailsForm, type DetailKey, type DetailTab, FIELDS, type FlatDetails } from './fields.ts';
export { detailOf, detailsFromForm, formFromManifest, savedContributor, savedIsbn } from './form.ts';
export {
  type DetailsDiff,
  type DetailsForms,
  detailsDiff,
  mergeDetails,
  nestDetails,
  refreshDetails,
  resolveDetails,
} from './merge.ts';
