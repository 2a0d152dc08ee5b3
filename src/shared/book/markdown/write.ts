import { citationToMd } from '../citations.ts';
import type { Run } from '../types.ts';
import { emphasize, MARKS, type Mark, type Piece } from './emphasis.ts';
import { bracketsToEscape, escapeLineStart, escapeMdText, MARKER_SIGN } from './escape.ts';
import type { NoteCollector } from './readerNotes.ts';

/** What a run comes to in writing. Texts with the same formatting that follow one another are one part. */
interface Part {
  kind: 'text' | 'note' | 'citation' | 'break';
  /** Plain text, or a marker as Markdown. */
  text: string;
  marks: readonly Mark[];
  /** "sup" or "sub", in exports. */
  tag?: string;
}

/**
 * The Markdown of one paragraph or heading. It reads back as the same text, marks, notes and citations; only white
 * space at the ends of its lines goes. Without a collector, note markers are left out.
 */
export function runsToMd(runs: readonly Run[], notes?: Pick<NoteCollector, 'add'>): string {
  const parts = toParts(withoutEndBreaks(runs), notes);
  const brackets = bracketsToEscape(parts.map(plainText).join(''));
  const lines: string[] = [];
  let pieces: Piece[] = [];
  let gap = '';
  let start = 0;
  for (const [at, part] of parts.entries()) {
    if (part.kind === 'break') {
      lines.push(`${trimBlanks(emphasize(pieces) + gap)}\\`);
      pieces = [];
      gap = '';
    } else {
      const isMarker = part.kind !== 'text';
      const written = isMarker ? part.text : textToMd(part, bracketsIn(brackets, start, part.text), parts[at - 1]);
      const md = written.replace(SPACE_AT_START, '');
      gap += written.slice(0, written.length - md.length);
      if (md) {
        const core = md.replace(SPACE_AT_END, '');
        pieces.push({ md: core, gap, marks: part.marks, isMarker });
        gap = md.slice(core.length);
      }
    }
    start += plainText(part).length;
  }
  lines.push(trimBlanks(emphasize(pieces) + gap));
  return lines.map(escapeLineStart).join('\n');
}

/** White space as the reader knows it beside asterisks. */
const SPACE_AT_START = /^[\t\n\v\f\r\p{Zs}]+/u;
const SPACE_AT_END = /[\t\n\v\f\r\p{Zs}]+$/u;

const trimBlanks = (line: string): string => line.replace(/^[ \t]+|[ \t]+$/g, '');

/** A paragraph never ends in a line break, nor in white space after one. */
function withoutEndBreaks(runs: readonly Run[]): readonly Run[] {
  const end = runs.findLastIndex((run) => run.note || run.cite || run.text?.trim()) + 1;
  return runs.slice(end).some(({ br }) => br) ? runs.slice(0, end) : runs;
}

function toParts(runs: readonly Run[], notes?: Pick<NoteCollector, 'add'>): Part[] {
  const parts: Part[] = [];
  for (const run of runs) {
    const part = toPart(run, notes);
    const last = parts.at(-1);
    const joins =
      part.kind === 'text' && last?.kind === 'text' && last.tag === part.tag && last.marks.join() === part.marks.join();
    if (joins) last.text += part.text;
    else if (part.text) parts.push(part);
  }
  return parts;
}

function toPart(run: Run, notes?: Pick<NoteCollector, 'add'>): Part {
  const marks = run.b || run.i || run.s ? MARKS.filter((mark) => run[mark]) : [];
  if (run.br) return { kind: 'break', text: '\n', marks };
  if (run.note) return { kind: 'note', text: notes ? `[^${notes.add(run.note.text)}]` : '', marks };
  if (run.cite) return { kind: 'citation', text: citationToMd(run.cite.items), marks };
  const tag = run.sup ? 'sup' : run.sub ? 'sub' : undefined;
  return { kind: 'text', text: (run.text ?? '').replace(/\r\n?|\n/g, ' '), marks, ...(tag && { tag }) };
}

const plainText = ({ kind, text }: Part): string => (kind === 'note' || kind === 'citation' ? MARKER_SIGN : text);

function bracketsIn(brackets: ReadonlySet<number>, start: number, text: string): Set<number> | undefined {
  if (!brackets.size) return undefined;
  return new Set([...brackets].map((place) => place - start).filter((place) => place >= 0 && place < text.length));
}

function textToMd({ text, tag }: Part, brackets: Set<number> | undefined, before: Part | undefined): string {
  const escaped = escapeMdText(text, brackets);
  if (tag) return `<${tag}>${escaped}</${tag}>`;
  // A colon would make a definition of the marker before it, a bracket a link of the citation.
  const joins = before?.kind === 'note' ? /^:/ : before?.kind === 'citation' ? /^[:([]/ : undefined;
  return joins?.test(escaped) ? `\\${escaped}` : escaped;
}
