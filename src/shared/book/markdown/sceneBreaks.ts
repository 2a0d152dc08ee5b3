import { withLineFeeds } from './stored.ts';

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

/** A scene break follows a blank line: dashes right under text underline a heading. */
function kindOfBreak(lines: readonly string[], at: number): keyof SceneBreakCount | undefined {
  if (lines[at - 1]?.trim()) return undefined;
  const line = lines[at]!;
  if (ESCAPED.test(line)) return 'escaped';
  return STANDARD.test(line) ? 'standard' : undefined;
}

const linesOf = (source: string | null | undefined): string[] => withLineFeeds(source ?? '').split('\n');

export function countSceneBreaks(source: string | null | undefined): SceneBreakCount {
  const count = { escaped: 0, standard: 0 };
  linesOf(source).forEach((_, at, lines) => {
    const kind = kindOfBreak(lines, at);
    if (kind) count[kind]++;
  });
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
  const lines = linesOf(source).map((line, at, all) => {
    if (!conversion || kindOfBreak(all, at) !== conversion.from) return line;
    count++;
    return conversion.to;
  });
  return { md: lines.join('\n'), count };
}
