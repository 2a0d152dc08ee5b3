import type {
  AiImportChoices,
  AiImportPerson,
  AiImportPlan,
  AiImportResult,
  EntryChange,
} from '../../../shared/characters/answers.ts';
import type { Importance } from '../../../shared/characters/types.ts';
import { countOf } from '../../app/format.ts';
import { capitalised, entries, withItem } from '../counts.ts';

/** What the writer takes of an AI's cast. */
export type ReviewChoices = Required<AiImportChoices>;

/** All that is sound and new is taken, but for decisions: those are the writer's. */
export const firstChoices = ({ people, notes }: AiImportPlan): ReviewChoices => ({
  skip: people.filter(({ kind, errors }) => kind === 'same' || errors?.length).map(({ key }) => key),
  same: [],
  addBelow: {},
  importance: {},
  notes: notes.map(({ id }) => id).filter((id) => id !== 'rulings'),
});

/**
 * What the writer had chosen, when the same reply is read again because some of it could not be saved. A file may say
 * something else by then: its people are chosen anew.
 */
export function choicesAgain(
  plan: AiImportPlan,
  before: { plan: AiImportPlan; choices: ReviewChoices },
): ReviewChoices {
  const names = ({ people }: AiImportPlan) => JSON.stringify(people.map(({ name }) => name));
  if (names(plan) !== names(before.plan)) return firstChoices(plan);
  const { notes, ...choices } = before.choices;
  return { ...choices, notes: notes.filter((id) => plan.notes.some((page) => page.id === id)) };
}

export const withPerson = (choices: ReviewChoices, { key }: AiImportPerson, isTaken: boolean): ReviewChoices => ({
  ...choices,
  skip: withItem(choices.skip, key, !isTaken),
});

/** A new person is, or is not, the one who is here already. */
export const withTarget = (choices: ReviewChoices, { key }: AiImportPerson, isTarget: boolean): ReviewChoices => ({
  ...choices,
  same: withItem(choices.same, key, isTarget),
});

export const withImportance = (
  choices: ReviewChoices,
  { key }: AiImportPerson,
  importance: Importance,
): ReviewChoices => ({ ...choices, importance: { ...choices.importance, [key]: importance } });

/** The AI's text of a section goes below the writer's, or not. */
export const withTextBelow = (
  choices: ReviewChoices,
  { key }: AiImportPerson,
  heading: string,
  isBelow: boolean,
): ReviewChoices => ({
  ...choices,
  addBelow: { ...choices.addBelow, [key]: withItem(choices.addBelow[key] ?? [], heading, isBelow) },
});

export const canImport = ({ people }: AiImportPlan, { skip, notes }: ReviewChoices): boolean =>
  notes.length > 0 || people.some(({ kind, key }) => ['new', 'update'].includes(kind) && !skip.includes(key));

export function summaryText({ people }: AiImportPlan): string {
  const count = (wanted: AiImportPerson['kind']) => people.filter(({ kind }) => kind === wanted).length;
  const same = count('same');
  return `${countOf(count('new'), 'new character')}, ${entries(count('update'))} to add to${
    same ? `, ${same} with nothing new` : ''
  }. Text already in your entries never changes: only what is missing is added.`;
}

/** What each change is called in the review; one that differs has a place of its own there. */
export const AI_IMPORT_CHANGE_LABELS: Record<Exclude<EntryChange['kind'], 'differs'>, (heading: string) => string> = {
  added: (heading) => `New section: ${heading}`,
  filled: (heading) => `${heading}, which said Not established`,
  extended: (heading) => `More in ${heading}`,
  aliases: () => 'Other names',
  profile: (heading) => heading,
  unknown: (heading) => `Left out, for a book not in this set: ${heading}`,
};

export function resultText({ added, updated, skipped, failed }: AiImportResult): string {
  const done = [added && `added ${countOf(added, 'character')}`, updated && `updated ${entries(updated)}`]
    .filter(Boolean)
    .join(' and ');
  return [
    `${capitalised(done) || 'Nothing changed'}.`,
    skipped.length && `Left out, because their files changed meanwhile: ${skipped.join(', ')}.`,
    failed.length && `Not saved: ${failed.join('; ')}`,
  ]
    .filter(Boolean)
    .join(' ');
}
