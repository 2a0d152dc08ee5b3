/**
 * Plain text made safe inside a paragraph. `openAt` holds the places of opening brackets that have to be escaped too,
 * as `bracketsToEscape` finds them.
 */
export function escapeMdText(text: string, openAt?: ReadonlySet<number>): string {
  if (!openAt?.size) return escapePiece(text);
  let written = '';
  let start = 0;
  for (const at of [...openAt].sort((a, b) => a - b)) {
    written += `${escapePiece(text.slice(start, at))}\\[`;
    start = at + 1;
  }
  return written + escapePiece(text.slice(start));
}

const escapePiece = (text: string): string => text.replace(/[\\`*_~<]|&(?=#?[a-z\d]+;)|\](?=[([:])/gi, '\\$&');

/** One line made safe where a line begins. */
export const escapeLineStart = (line: string): string =>
  /^(?:#{1,6}(?:\s|$)|>|[-+](?:\s|$)|-[- \t]*$|=+\s*$)/.test(line)
    ? `\\${line}`
    : line.replace(/^(\d{1,9})(?=[.)](?:\s|$))/, '$1\\');

const CITES = /(?:^|[\s;-])@[\p{L}\p{N}_]/u;

/** The places of the opening brackets in a paragraph's plain text that would read as a note marker or a citation. */
export function bracketsToEscape(plain: string): Set<number> {
  const places = new Set<number>();
  for (let at = plain.indexOf('['); at >= 0; at = plain.indexOf('[', at + 1))
    if (plain[at + 1] === '^' || closings(plain, at).some((end) => CITES.test(plain.slice(at + 1, end))))
      places.add(at);
  return places;
}

/** Where a bracket may end. Directly before `(`, `[` or `:` the first end may be escaped, so that a later one counts. */
function closings(plain: string, opening: number): number[] {
  const ends: number[] = [];
  const bracket = /[[\]]/g;
  bracket.lastIndex = opening + 1;
  for (let found = bracket.exec(plain); found?.[0] === ']'; found = bracket.exec(plain)) {
    ends.push(found.index);
    if (!/[([:]/.test(plain[found.index + 1] ?? '')) break;
  }
  return ends;
}
