import type { Run, TextRun } from '../../../shared/book/types.ts';
import { cutByLevel, isRightToLeft, levelsOf, withoutMarks } from '../direction.ts';

/** A run whose characters all have one level; absent = 0. */
export type DirectedRun = Run & { readonly level?: number };

/** Stands for a character of something that is read apart from the words around it. */
const OBJECT = '\ufffc';

/** Whether a run is read apart from the words around it, as the marker of a note is: it continues no number in them. */
export const isReadApart = ({ ref, label }: Pick<TextRun, 'ref' | 'label'>): boolean => Boolean(ref || label);

/** The runs of a paragraph, cut where the direction in which they are read changes. */
export function directedRuns(runs: readonly Run[]): readonly DirectedRun[] {
  if (!runs.some((run) => run.text && !isReadApart(run) && isRightToLeft(run.text))) return runs;
  const texts = runs.map((run) => {
    if (!run.text) return ' ';
    return isReadApart(run) ? OBJECT.repeat(run.text.length) : run.text;
  });
  const levels = levelsOf(texts.join(''));
  let end = 0;
  return runs.flatMap((run, at): DirectedRun[] => {
    const start = end;
    end += texts[at]!.length;
    if (!run.text) return [run];
    return cutByLevel(run.text, levels.subarray(start, end)).map(({ text, level }) => {
      return { ...run, text: withoutMarks(text), level };
    });
  });
}
