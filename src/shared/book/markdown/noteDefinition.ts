import type { StateBlock } from 'markdown-it';
import type { ParseEnv } from './parser.ts';

export interface NoteDefinition {
  /** The note's own Markdown. */
  text: string;
  /** The line, from 1, on which the definition begins. */
  line: number;
}

/** The notes for the reader that one parse found. Labels differ by letter case. */
export interface NoteTable {
  /** The first definition of each label. */
  defs: Map<string, NoteDefinition>;
  /** The labels that a marker in the text uses. */
  used: Set<string>;
  /** Further definitions of labels already defined, in text order. */
  extra: (NoteDefinition & { label: string })[];
}

/** A label is as long as CommonMark allows. Without an end, a long line of opening brackets would take minutes. */
export const LABEL = String.raw`\[\^([^\]\s]{1,999})\]`;
const DEFINITION = new RegExp(String.raw`^${LABEL}:[ \t]*`);
/** A line indented this far belongs to the note, whatever it holds. */
const INDENT = 4;

const lineText = (state: StateBlock, line: number): string =>
  state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line]);

/** Block rule: `[^label]: text` at the top level, with its indented paragraphs. It leaves no token. */
export function noteDefinition(state: StateBlock, startLine: number, endLine: number, silent: boolean): boolean {
  if (state.level > 0 || state.sCount[startLine]! >= INDENT) return false;
  if (state.src[state.bMarks[startLine]! + state.tShift[startLine]!] !== '[') return false;
  const first = lineText(state, startLine);
  const opening = DEFINITION.exec(first);
  if (!opening) return false;
  if (silent) return true;

  const lines = [first.slice(opening[0].length)];
  let line = addParagraph(state, startLine + 1, endLine, lines);
  for (;;) {
    const next = state.skipEmptyLines(line);
    if (next === line || next >= endLine || state.sCount[next]! < INDENT) break;
    for (; line < next; line++) lines.push('');
    line = addParagraph(state, next, endLine, lines);
  }
  state.line = line;
  define(state.env, opening[1]!, { text: lines.join('\n').trim(), line: startLine + 1 });
  return true;
}

/** Takes the lines up to a blank one, or to an unindented one that begins something else; answers the next line. */
function addParagraph(state: StateBlock, from: number, endLine: number, lines: string[]): number {
  const interrupting = state.md.block.ruler.getRules('paragraph');
  const { parentType } = state;
  state.parentType = 'paragraph';
  let line = from;
  for (; line < endLine && !state.isEmpty(line); line++) {
    if (state.sCount[line]! >= INDENT)
      lines.push(state.src.slice(state.bMarks[line], state.eMarks[line]).replace(/^(?:\t| {1,4})/, ''));
    else if (interrupting.some((rule) => rule(state, line, endLine, true))) break;
    else lines.push(lineText(state, line));
  }
  state.parentType = parentType;
  return line;
}

function define(env: ParseEnv, label: string, definition: NoteDefinition): void {
  env.notes ??= { defs: new Map(), used: new Set(), extra: [] };
  if (env.notes.defs.has(label)) env.notes.extra.push({ label, ...definition });
  else env.notes.defs.set(label, definition);
}
