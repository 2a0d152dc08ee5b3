import type { Node as PmNode } from '@tiptap/pm/model';
import { countChars, countWords } from '../../shared/book/markdown/index.ts';
import { Viewed } from '../kit/viewed.ts';

interface Count {
  words: number;
  chars: number;
}

/** The size of a chapter and of what is selected in it. */
export interface EditorCounts extends Count {
  selWords: number;
  selChars: number;
}

/** The counts as the page shows them. They stand apart, so that nothing else is drawn anew at every pause. */
export class ShownCounts extends Viewed<EditorCounts & { chapterId?: string }> {
  constructor() {
    super({ words: 0, chars: 0, selWords: 0, selChars: 0 });
  }

  readonly take = (counts: EditorCounts, chapterId: string): void => this.show({ ...counts, chapterId });
}

/** A paragraph that did not change is not counted again. */
const known = new WeakMap<PmNode, Count>();

/** The words and characters between two positions. No word goes on from one block to the next. */
export function rangeCounts(doc: PmNode, from: number, to: number): Count {
  const total: Count = { words: 0, chars: 0 };
  doc.nodesBetween(from, to, (node, pos) => {
    if (!node.isTextblock && !node.isLeaf) return true;
    const start = Math.max(from - pos - 1, 0);
    const end = Math.min(to - pos - 1, node.content.size);
    const isWhole = node.isLeaf || (start === 0 && end === node.content.size);
    const { words, chars } = isWhole ? countBlock(node) : countText(textOf(node, start, end));
    total.words += words;
    total.chars += chars;
    return false;
  });
  return total;
}

function countBlock(node: PmNode): Count {
  let count = known.get(node);
  if (!count) {
    count = node.isLeaf ? { words: 0, chars: 1 } : countText(textOf(node, 0, node.content.size));
    known.set(node, count);
  }
  return count;
}

const countText = (text: string): Count => ({ words: countWords(text), chars: countChars(text) });

/** A marker or a line break reads as a space. */
const textOf = (node: PmNode, from: number, to: number): string => node.textBetween(from, to, '', ' ');
