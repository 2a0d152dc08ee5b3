const YAML = {
  ends: /^(?:---|\.\.\.)[ \t]*$/,
  key: /^(?:[A-Za-z_][\w .-]*(?:\t[ \t]*)?|(?:"[^"]*"|'[^']*')[ \t]*):(?=[ \t]|$)/,
  continues: /^[ \t]+\S|^[ \t]*-(?:[ \t]|$)|^[ \t]*#/,
};
const TOML = {
  ends: /^\+\+\+[ \t]*$/,
  key: /^(?:[A-Za-z_][\w.-]*|"[^"]*"|'[^']*')[ \t]*=/,
  continues: /^\[\[?[^\]]*\]\]?\s*(?:#.*)?$|^[ \t]+\S|^[ \t]*[#\]}]/,
};

/** Whether a chapter opens with a block of settings, as opposed to a scene break. */
export const hasFrontMatter = (lines: readonly string[]): boolean => frontMatterLength(lines) > 0;

/** How many lines the block of settings takes with which a chapter opens; 0 when there is none. */
export function frontMatterLength(lines: readonly string[]): number {
  const opening = /^(---|\+\+\+)[ \t]*$/.exec(lines[0] ?? '')?.[1];
  if (!opening || lines.length < 2) return 0;
  const isYaml = opening === '---';
  const { ends, key, continues } = isYaml ? YAML : TOML;
  if (!key.test(lines[1]!)) return 0;
  let keys = 0;
  for (let at = 1; at < lines.length; at++) {
    const line = lines[at]!;
    if (ends.test(line)) {
      const isProse = isYaml && keys < 2 && lines[at - 1]!.trim() === '' && isSentence(lines[1]!);
      return isProse ? 0 : at + 1;
    }
    if (key.test(line)) keys++;
    else if (line.trim() && !continues.test(line)) return 0;
  }
  return 0;
}

/** "Day 3: We reached the coast." is prose between two scene breaks. */
function isSentence(line: string): boolean {
  const colon = line.indexOf(':');
  return /^[A-Z]|[ \t]/.test(line.slice(0, colon).trimEnd()) && /[.!?…]["'”’)]*$/.test(line.slice(colon + 1).trim());
}
