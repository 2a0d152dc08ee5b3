import type { StateCore, StateInline, Token } from 'markdown-it';
import { parseCitation } from '../citations.ts';
import type { CitationItem } from '../types.ts';
import { LABEL } from './noteDefinition.ts';
import type { ParseEnv } from './parser.ts';

const MARKER = new RegExp(LABEL, 'y');

/** The label of the note marker at this place; a marker is one only when its label is defined. */
function markerLabel({ src, env }: StateInline, at: number): string | undefined {
  const { notes } = env as ParseEnv;
  if (!notes) return undefined;
  MARKER.lastIndex = at;
  const label = MARKER.exec(src)?.[1];
  return label !== undefined && notes.defs.has(label) ? label : undefined;
}

/**
 * Inline rule: `[^label]` with a definition anywhere in the text.
 *
 * Neither this rule nor `citation` answers a silent call. Those look for the end of a link's text, where a bracket
 * that is taken as a whole would count as a link inside the link and undo the outer one.
 */
export function noteMarker(state: StateInline, silent: boolean): boolean {
  if (silent || state.src[state.pos] !== '[') return false;
  const label = markerLabel(state, state.pos);
  if (label === undefined) return false;
  const { defs } = (state.env as ParseEnv).notes!;
  const token = state.push('note_ref', '', 0);
  token.content = `[^${label}]`;
  token.meta = { label, text: defs.get(label)!.text };
  state.pos += token.content.length;
  return true;
}

/** Core rule: lists the labels that markers use. A marker in a picture's description is only words of it. */
export function usedLabels({ tokens, env }: StateCore): void {
  const { notes } = env as ParseEnv;
  if (!notes) return;
  for (const { children } of tokens)
    for (const { type, meta } of children ?? []) if (type === 'note_ref') notes.used.add(meta?.label as string);
}

/** The note's Markdown that a `note_ref` token carries. */
export const noteText = (token: Token): string => String(token.meta?.text ?? '');
/** The items that a `cite` token carries. */
export const citedItems = (token: Token): CitationItem[] => (token.meta?.items ?? []) as CitationItem[];

/** Inline rule: a bracket that names sources. */
export function citation(state: StateInline, silent: boolean): boolean {
  if (silent || state.src[state.pos] !== '[') return false;
  const found = citationAt(state, state.pos);
  if (!found || found.end > state.posMax) return false;
  const token = state.push('cite', '', 0);
  token.content = state.src.slice(state.pos, found.end);
  token.meta = { items: found.items };
  state.pos = found.end;
  return true;
}

interface Bracket {
  end: number;
  items: CitationItem[];
}

/** The brackets of a text that were looked at, so that a long row of citations is gone through once. */
const looked = new WeakMap<StateInline, Map<number, Bracket | undefined>>();

/** A bracket directly before `(` or `[` is a link, unless that next bracket is a marker or a citation itself. */
function citationAt(state: StateInline, start: number): Bracket | undefined {
  const cache = looked.get(state) ?? new Map<number, Bracket | undefined>();
  looked.set(state, cache);
  const row: [start: number, bracket: Bracket][] = [];
  let isCited = false;
  for (let at = start; ; ) {
    if (cache.has(at)) {
      isCited = cache.get(at) !== undefined;
      break;
    }
    const bracket = readBracket(state.src, at);
    if (!bracket) break;
    row.push([at, bracket]);
    at = bracket.end;
    const next = state.src[at];
    isCited = next !== '(' && (next !== '[' || markerLabel(state, at) !== undefined);
    if (isCited || next === '(') break;
  }
  for (const [at, bracket] of row) cache.set(at, isCited ? bracket : undefined);
  return cache.get(start);
}

const BRACKET = /\[([^\\[\]]*(?:\\[\s\S][^\\[\]]*)*)\]/y;

function readBracket(src: string, at: number): Bracket | undefined {
  BRACKET.lastIndex = at;
  const text = BRACKET.exec(src)?.[1];
  const items = text?.includes('@') ? parseCitation(text) : undefined;
  return items && { end: at + text!.length + 2, items };
}
