import type { Node as PmNode } from '@tiptap/pm/model';
import { escapeLineStart } from '../../../shared/book/markdown/index.ts';

/** What a line can begin in Markdown, with the blocks that it makes. */
const STARTS: [RegExp, readonly string[]][] = [
  [/^([-*_])(?:[ \t]*\1){2,}[ \t]*$/, ['horizontalRule']],
  [/^(?:[-+*]|\d{1,9}[.)])(?:\s|$)/, ['bulletList', 'orderedList']],
  [/^#{1,6}(?:\s|$)/, ['heading']],
  [/^>/, ['blockquote']],
];

/**
 * What an AI has written for a passage, as it can stand there. "- No, he said" or "1914. A cold year" is the beginning of
 * a sentence, unless the passage has a list itself; and no picture comes from outside.
 */
export function inPassage(md: string, doc: PmNode, from: number, to: number): string {
  const blocks = new Set<string>();
  const start = doc.resolve(from);
  const isInOneBlock = start.parent.isTextblock && start.sameParent(doc.resolve(to));
  if (!isInOneBlock) doc.nodesBetween(from, to, (node) => void blocks.add(node.type.name));
  return md
    .replaceAll('![', '!\\[')
    .split('\n')
    .map((line, at, lines) => {
      const text = line.trimStart();
      const start = STARTS.find(([pattern]) => pattern.test(text));
      if (!start) return line;
      const goesOn = text.startsWith('>') && lines[at - 1]?.trimStart().startsWith('>');
      if (start[1].some((block) => blocks.has(block))) return goesOn ? line : `\n${line}`; // only blank lines part paragraphs
      return /^[*_]/.test(text) ? `\\${text}` : escapeLineStart(text);
    })
    .join('\n');
}
