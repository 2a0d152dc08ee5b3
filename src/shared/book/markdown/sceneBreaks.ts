import { withLineFeeds } from '../values.ts';
import { frontMatterLength } from './frontMatter.ts';
import { outerLines } from './outerLines.ts';

export const STANDARD_SCENE_BREAK = '* * *';
/** Typed asterisks in a paragraph of their own, as converted texts have them. */
export const ESCAPED_SCENE_BREAK = '\\* \\* \\*';

/** Books that early versions imported have three backslashes before each sign. */
const ESCAPED = /^[ \t]*(?:\\+[*#~][ \t]*){3,}$/;
const STANDARD = /^[ \t]{0,3}([*_-])(?:[ \t]*\1){2,}[ \t]*$/;

export interface SceneBreakCount {
  escaped: number;
  standard: number;
}

type BreakKind = keyof SceneBreakCount;

/**
 * The lines of a text, each with the kind of scene break it is, if any. A scene break follows a blank line: dashes
 * right under text underline a heading.
 */
function readLines(source: string | null | undefined): { line: string; kind?: BreakKind }[] {
  const text = withLineFeeds(source ?? '');
  const lines = text.split('\n');
  const settings = frontMatterLength(lines);
  let outer: Set<number> | undefined;
  return lines.map((line, at) => {
    const kind = at < settings || lines[at - 1]?.trim() ? undefined : kindOf(line);
    if (!kind || !/^\s/.test(line)) return { line, kind };
    outer ??= outerLines(text);
    return outer.has(at) ? { line, kind } : { line };
  });
}

function kindOf(line: string): BreakKind | undefined {
  if (ESCAPED.test(line)) return 'escaped';
  return STANDARD.test(line) ? 'standard' : undefined;
}

export function countSceneBreaks(source: string | null | undefined): SceneBreakCount {
  const count = { escaped: 0, standard: 0 };
  for (const { kind } of readLines(source)) if (kind) count[kind]++;
  return count;
}

const CONVERSIONS = {
  toStandard: { from: 'escaped', to: STANDARD_SCENE_BREAK },
  toEscaped: { from: 'standard', to: ESCAPED_SCENE_BREAK },
} as const;

/** The text with every scene break of the other form in the wanted one, and how many lines that changed. */
export function convertSceneBreaks(
  source: string | null | undefined,
  direction: keyof typeof CONVERSIONS,
): { md: string; count: number } {
  const conversion = Object.hasOwn(CONVERSIONS, direction) ? CONVERSIONS[direction] : undefined;
  let count = 0;
  const lines = readLines(source).map(({ line, kind }) => {
    if (!conversion || kind !== conversion.from) return line;
    count++;
    return conversion.to;
  });
  return { md: lines.join('\n'), count };
}
