import type { ListPlace } from '../../shared/book/types.ts';

/** Indents every line but those that are empty. */
const indented = (text: string, width: number): string => text.replace(/^(?=.)/gm, ' '.repeat(width));

interface OpenItem {
  ordered: boolean;
  index: number;
  /** What follows the number, or is the bullet. */
  sign: string;
  width: number;
}

/** Writes list items as Markdown, each indented by the width of the marks above it, so that lists stay in their items. */
export class ListMarks {
  /** From the outermost list's item to that of the last text. */
  #open: OpenItem[] = [];

  get isOpen(): boolean {
    return this.#open.length > 0;
  }

  /** What comes next stands in no list. */
  end(): void {
    this.#open = [];
  }

  /** More of the item that the last text belongs to. */
  inItem(text: string): string {
    return indented(text, this.#indent());
  }

  /** A paragraph in its place, with the item's mark if it is the first one. */
  put(text: string, { ordered, index, depth, continued }: ListPlace): string {
    if (continued) {
      this.#open = this.#open.slice(0, depth);
      return this.inItem(text);
    }
    const before = this.#open[depth - 1];
    this.#open = this.#open.slice(0, depth - 1);
    const indent = this.#indent();
    const sign = signAfter(before, ordered, index);
    const mark = ordered ? `${index}${sign} ` : `${sign} `;
    this.#open.push({ ordered, index, sign, width: mark.length });
    return ' '.repeat(indent) + mark + indented(text, indent + mark.length).trimStart();
  }

  #indent(): number {
    return this.#open.reduce((sum, { width }) => sum + width, 0);
  }
}

/** Two lists of one kind in a row would read as one: the second takes the other sign. */
function signAfter(before: OpenItem | undefined, ordered: boolean, index: number): string {
  const [usual, other] = ordered ? ['.', ')'] : ['-', '+'];
  if (before?.ordered !== ordered) return usual!;
  const goesOn = before.index + 1 === index;
  return goesOn ? before.sign : before.sign === usual ? other! : usual!;
}
