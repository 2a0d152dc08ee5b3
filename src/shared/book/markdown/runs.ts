import type { Token } from 'markdown-it';
import type { Run } from '../types.ts';
import { citedItems, noteText } from './markers.ts';

/** The runs of one paragraph or heading; without `refs`, note markers and citations leave no trace. */
export function tokensToRuns(tokens: readonly Token[], refs: boolean): Run[] {
  const runs: Run[] = [];
  const depth = { b: 0, i: 0, s: 0 };
  let isCitationDropped = false;

  const marks = () => ({
    ...(depth.b > 0 && { b: true }),
    ...(depth.i > 0 && { i: true }),
    ...(depth.s > 0 && { s: true }),
  });
  const addText = (text: string) => {
    if (!text) return;
    if (isCitationDropped && /^[\s\p{P}]/u.test(text)) trimLast(runs);
    isCitationDropped = false;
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
        else isCitationDropped = true;
        break;
      // Text, and the description of a picture inside a sentence. A link's own tokens hold none.
      default:
        addText(token.content);
    }
  }
  if (isCitationDropped) trimLast(runs);
  return runs;
}

/** The blank before a citation that is left out goes with it. */
function trimLast(runs: Run[]): void {
  const last = runs.at(-1);
  if (last?.text === undefined) return;
  const text = last.text.trimEnd();
  if (text) last.text = text;
  else runs.pop();
}
