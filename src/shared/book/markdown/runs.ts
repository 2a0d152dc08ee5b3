import type { Token } from 'markdown-it';
import type { Run } from '../types.ts';
import { citedItems, noteText } from './markers.ts';

/** What becomes of what is no text. */
export interface ReadOptions {
  /** Keeps note markers and citations as runs; otherwise both are left out. */
  refs?: boolean;
  /**
   * The text was written for another program: what looks like a citation stays as it is typed, and a picture inside a
   * paragraph becomes a block below it.
   */
  foreign?: boolean;
}

/** The runs of one paragraph or heading. */
export function tokensToRuns(tokens: readonly Token[], { refs = false, foreign = false }: ReadOptions = {}): Run[] {
  const runs: Run[] = [];
  const depth = { b: 0, i: 0, s: 0 };
  let isDropped = false;

  const marks = () => ({
    ...(depth.b > 0 && { b: true }),
    ...(depth.i > 0 && { i: true }),
    ...(depth.s > 0 && { s: true }),
  });
  const addText = (text: string) => {
    if (!text) return;
    if (isDropped && /^[\s\p{P}]/u.test(text)) trimLast(runs);
    isDropped = false;
    runs.push({ text, ...marks() });
  };

  for (const token of tokens) {
    switch (token.type) {
      case 'strong_open':
      case 'strong_close':
        depth.b += token.nesting;
        break;
      case 'em_open':
      case 'em_close':
        depth.i += token.nesting;
        break;
      case 's_open':
      case 's_close':
        depth.s += token.nesting;
        break;
      case 'softbreak':
        addText(' ');
        break;
      case 'hardbreak':
        runs.push({ br: true });
        break;
      case 'note_ref':
        if (refs) runs.push({ note: { text: noteText(token) }, ...marks() });
        break;
      case 'cite':
        if (refs) runs.push({ cite: { items: citedItems(token) }, ...marks() });
        else if (foreign) addText(token.content);
        else isDropped = true;
        break;
      case 'image':
        if (foreign) isDropped = true;
        else addText(token.content);
        break;
      // A link's own tokens hold no text.
      default:
        addText(token.content);
    }
  }
  if (isDropped) trimLast(runs);
  return runs;
}

/** The blank before a citation or picture that is left out goes with it. */
function trimLast(runs: Run[]): void {
  const last = runs.at(-1);
  if (last?.text === undefined) return;
  const text = last.text.trimEnd();
  if (text) last.text = text;
  else runs.pop();
}
