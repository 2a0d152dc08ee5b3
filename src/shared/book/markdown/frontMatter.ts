const YAML = {
  ends: /^(?:---|\.\.\.)[ \t]*$/,
  key: /^(?:[A-Za-z_][\w .-]*|"[^"]*"|'[^']*')[ \t]*:(?=[ \t]|$)/,
  continues: /^[ \t]+\S|^[ \t]*-(?:[ \t]|$)|^[ \t]*#/,
};
const TOML = {
  ends: /^\+\+\+[ \t]*$/,
  key: /^(?:[A-Za-z_][\w.-]*|"[^"]*"|'[^']*')[ \t]*=/,
  continues: /^\[\[?[^\]]*\]\]?\s*(?:#.*)?$|^[ \t]+\S|^[ \t]*[#\]}]/,
};

/** Whether a chapter opens with a block of settings, as opposed to a scene break. */
export function hasFrontMatter(lines: readonly string[]): boolean {
  const opening = /^(---|\+\+\+)[ \t]*$/.exec(lines[0] ?? '')?.[1];
  if (!opening || lines.length < 2) return false;
  const isYaml = opening === '---';
  const { ends, key, continues } = isYaml ? YAML : TOML;
  if (!key.test(lines[1]!)) return false;
  let keys = 0;
  for (let at = 1; at < lines.length; at++) {
    const line = lines[at]!;
    if (ends.test(line)) return !isYaml || keys > 1 || lines[at - 1]!.trim() !== '' || !isSentence(lines[1]!);
    if (key.test(line)) keys++;
    else if (line.trim() && !continues.test(line)) return false;
  }
  return false;
}

/** "Day 3: We reached the coast." is prose between two scene breaks. */
function isSentence(line: string): boolean {
  const colon = line.indexOf(':');
  return /^[A-Z]|[ \t]/.test(line.slice(0, colon).trimEnd()) && /[.!?…]["'”’)]*$/.test(line.slice(colon + 1).trim());
}
