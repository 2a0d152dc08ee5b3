import { parse } from 'node:path';
import { dayStamp } from '../../../shared/dayStamp.ts';
import { shortName } from '../../fittingName.ts';
import { STAMP } from '../../textFile/index.ts';

/** What the names of the copies in a `.versions/` folder say: "<the file's name>--<time>--<reason>.md". */

/** What the writer had saved. */
export const isSaved = (name: string): boolean => /--saved(?:-\d+)?\.md$/.test(name);
/** What they had saved, or could not save yet. */
export const isOwn = (name: string): boolean => isSaved(name) || /--unsaved(?:-\d+)?\.md$/.test(name);
/** A text that another version replaced. */
export const isReplaced = (name: string): boolean => /--replaced(?:-\d+)?\.md$/.test(name);

/** What the names of a file's copies begin with. */
export const stemOf = (file: string): string => parse(file).name;

const NAME = new RegExp(`^(.*)--(${STAMP}--.*)\\.md$`, 's');

/** The names of all copies by what they begin with. The copies of "ch1--alt" are none of "ch1". */
export const copiesByStem = (names: readonly string[]): Map<string, string[]> =>
  Map.groupBy(
    names.filter((name) => NAME.test(name)),
    (name) => NAME.exec(name)![1]!,
  );

/** By the time of each copy, whatever its file was called then. */
export const oldestFirst = (names: readonly string[]): string[] => {
  const endingOf = (name: string) => NAME.exec(name)?.[2] ?? '';
  return names.toSorted((a, b) => (endingOf(a) < endingOf(b) ? -1 : 1));
};

/** The names of a file's copies among others, oldest first. */
export function copiesOf(names: readonly string[], stem: string): string[] {
  const own = names.filter((name) => name.startsWith(stem) || name.startsWith(shortName(stem)));
  const byStem = copiesByStem(own);
  return oldestFirst([...new Set([stem, shortName(stem)])].flatMap((each) => byStem.get(each) ?? []));
}

/** When a copy was made. */
function madeAt(name: string): Date {
  const [, ...parts] = /--(\d{4})(\d\d)(\d\d)-(\d\d)(\d\d)(\d\d)-\d{3}Z--/.exec(name) ?? [];
  const [year = 0, month = 0, ...time] = parts.map(Number);
  return new Date(Date.UTC(year, month - 1, ...time));
}

/** The day on which a copy was made, as the writer's clock has it. */
export const dayOf = (name: string): string => dayStamp(madeAt(name));

/** When a copy's days began. Its file may have lost its time on the way from another disk, but is no older than its name. */
export const daysBegan = (name: string, mtimeMs: number): number => Math.max(mtimeMs, madeAt(name).getTime());
