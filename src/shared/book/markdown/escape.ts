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

/** Stands for a note marker or a citation in plain text. */
export const MARKER_SIGN = '\uFFFC';

const CITES = /(?:^|[\s;-])@[\p{L}\p{N}_]/u;

/**
 * The places of the opening brackets in a paragraph's plain text that would read as a note marker or a citation.
 *
 * A bracket inside that is escaped itself neither ends a citation nor keeps it from ending further on. So the text is
 * gone through from its end, and of what follows it is known whether a citation could end there.
 */
export function bracketsToEscape(plain: string): Set<number> {
  const places = new Set<number>();
  let canEnd = false;
  let canCiteAndEnd = false;
  let end = plain.length;
  for (let at = plain.includes('[') ? end - 1 : -1; at >= 0; at--) {
    if (plain[at] !== '[' && plain[at] !== ']') continue;
    const text = plain.slice(at + 1, end);
    const goesOn: boolean = CITES.test(`]${text}`) ? canEnd : canCiteAndEnd;
    let isEscaped: boolean;
    if (plain[at] === ']') {
      isEscaped = /^[([:]/.test(plain.slice(at + 1, at + 2));
      canEnd = true;
    } else {
      if (text.startsWith('^') || (CITES.test(text) ? canEnd : canCiteAndEnd)) places.add(at);
      isEscaped = places.has(at) || plain[at - 1] === MARKER_SIGN;
      canEnd &&= isEscaped;
    }
    canCiteAndEnd = isEscaped && goesOn;
    end = at;
  }
  return places;
}
