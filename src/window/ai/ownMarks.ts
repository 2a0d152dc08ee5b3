import type { Node as PmNode } from '@tiptap/pm/model';
import { withPlainQuotes } from '../../shared/book/values.ts';
import { turnSigns } from '../editor/text/turnSigns.ts';
import { compareTokens, tokensOfText, unchangedPlaces } from '../kit/changes.ts';

/**
 * An AI's words for a passage, with quotation marks and apostrophes as the writer has them. Most models write them straight.
 * Beside words that stay, those of the passage stay, too. The others become of its kind, or of the chapter's where it has none;
 * who uses both kinds gets them as the AI wrote them. The passage may come as Markdown, if the words do.
 */
export function withOwnMarks(words: string, passage: string, doc: PmNode, from: number): string {
  const [before, after] = [passage, words].map((text) => tokensOfText(withPlainQuotes(text))) as [Tokens, Tokens];
  const stays = new Map<number, number>([[-1, -1]]);
  for (const [at, newAt] of unchangedPlaces(compareTokens(before, after))) stays.set(newAt, at);
  const kind = kindOf(passage) ?? kindOf(doc.textContent);
  const $from = doc.resolve(from);
  const start = $from.parent.isTextblock ? $from.parent.textBetween(0, $from.parentOffset, '', ' ') : '';
  let text = '';
  for (const [newAt, token] of after.entries()) {
    const at = stays.get(newAt);
    const sign = words.slice(token.from, token.to);
    if (!/^['"]$/.test(token.key)) text += sign;
    else if (at !== undefined && (stays.get(newAt - 1) === at - 1 || stays.get(newAt + 1) === at + 1))
      text += passage.slice(before[at]!.from, before[at]!.to);
    else if (kind === 'straight') text += token.key;
    else if (kind === 'curly' && sign === token.key) text += turned(start + text, sign);
    else text += sign;
  }
  return text;
}

type Tokens = ReturnType<typeof tokensOfText>;

/** The kind of the marks in a text; nothing when it has none. In other languages they are neither of the two. */
function kindOf(text: string): 'straight' | 'curly' | 'mixed' | undefined {
  const [isStraight, isCurly] = [/['"]/.test(text), /[‘’“”]/.test(text)];
  if (/[„‚«»‹›]/.test(text) || (isStraight && isCurly)) return 'mixed';
  return isStraight ? 'straight' : isCurly ? 'curly' : undefined;
}

/** A mark as it turns when it is typed behind a text. */
function turned(text: string, sign: string): string {
  const line = text.slice(text.lastIndexOf('\n') + 1).replace(/[*_~\\]/g, ''); // emphasis is no sign of the text
  return turnSigns(line + sign).at(-1)!;
}
