import type { Node as PmNode } from '@tiptap/pm/model';
import type { WordSpan } from '../../../shared/book/spelling/index.ts';
import { placedBlocks, textblockText } from '../text/textMap.ts';
import type { BookChecker } from './bookSpelling.ts';

/** A misspelled word in the document, and where it is in the text of its block. */
export interface Misspelling {
  from: number;
  to: number;
  word: string;
  text: string;
  offset: number;
  end: number;
}

/** The misspellings of a chapter under one state of the book's choices. What is known of a block holds as long as its node. */
export class ChapterMisspellings {
  readonly checker: BookChecker;
  readonly #chapterId: string;
  readonly #known = new WeakMap<PmNode, readonly WordSpan[]>();

  constructor(checker: BookChecker, chapterId: string) {
    this.checker = checker;
    this.#chapterId = chapterId;
  }

  /** All of them, in the text as it is when the answer comes. */
  async documentMisspellings(doc: () => PmNode): Promise<Misspelling[]> {
    for (;;) {
      const blocks = placedBlocks(doc());
      const unknown = blocks.map(({ node }) => node).filter((node) => !this.#known.has(node));
      if (!unknown.length)
        return blocks.flatMap(({ node, pos }) => this.#known.get(node)!.map((span) => placed(span, node, pos + 1)));
      const found = await this.checker.misspelled(unknown.map(textblockText), this.#chapterId);
      for (const [at, node] of unknown.entries()) this.#known.set(node, found[at]!);
    }
  }
}

const placed = ({ word, from, to }: WordSpan, block: PmNode, start: number): Misspelling => ({
  from: start + from,
  to: start + to,
  word,
  text: textblockText(block),
  offset: from,
  end: to,
});
