import { headingOf, titleKey } from '../entry.ts';
import { linesOf } from '../header.ts';

/** The lines of a notes page by their heading; those before the first one come under none. */
function linesByHeading(page: string): { heading: string; lines: string[] }[] {
  const groups = [{ heading: '', lines: [] as string[] }];
  for (const line of linesOf(page)) {
    const heading = headingOf(line);
    if (heading !== undefined) groups.push({ heading, lines: [] });
    else if (line.trim()) groups.at(-1)!.lines.push(line.trim());
  }
  return groups;
}

/** What a notes page does not say yet of what a run has noted: a later run brings all that it knows once more. */
export function newNotes(page: string, noted: string): string {
  const known = Map.groupBy(linesByHeading(page), ({ heading }) => titleKey(heading));
  return linesByHeading(noted)
    .flatMap(({ heading, lines }) => {
      const there = new Set(known.get(titleKey(heading))?.flatMap((group) => group.lines));
      const more = lines.filter((line) => !there.has(line));
      return more.length ? [[...(heading ? [`## ${heading}\n`] : []), ...more].join('\n')] : [];
    })
    .join('\n\n');
}
