import type { Node as PmNode } from '@tiptap/pm/model';
import type { Range } from '../marks/anchors.ts';
import { lettersIn } from './letters.ts';

/** So many cuts are remembered: what is pasted need not be the last one. */
const MOST_CUTS = 100;

/** The passages that lay in a stretch of text that was taken out, each from one of its letters up to another. */
interface Cut {
  letters: string;
  passages: ReadonlyMap<string, Range>;
}

/**
 * Which comments went with what the writer took out of the book, and where in it their passages lay. They are found by their
 * place: the same words may stand there twice. Blanks do not count, since a way through the clipboard changes them.
 */
class CutPassages {
  #cuts: readonly Cut[] = [];

  isEmpty(): boolean {
    return !this.#cuts.length;
  }

  /** Takes down what is about to be taken out. */
  note(doc: PmNode, range: Range, passages: ReadonlyMap<string, Range>): void {
    const inside = [...passages].filter(([, { from, to }]) => from >= range.from && to <= range.to);
    if (!inside.length) return;
    const { text, places } = lettersIn(doc, range);
    const indexOf = (position: number) => {
      const index = places.findIndex((place) => place >= position);
      return index < 0 ? places.length : index;
    };
    const placed = inside.map(([id, { from, to }]): [string, Range] => [id, { from: indexOf(from), to: indexOf(to) }]);
    this.#cuts = [...this.#cuts, { letters: text, passages: new Map(placed) }].slice(-MOST_CUTS);
  }

  /** These words are copied: when they are pasted, it is not what was cut before. */
  forget(doc: PmNode, range: Range): void {
    if (this.isEmpty()) return;
    const { text } = lettersIn(doc, range);
    this.#cuts = this.#cuts.filter(({ letters }) => letters !== text);
  }

  /** Where the passages stand in a text that has come in, when it is one of at least so many letters that was taken out. */
  placesIn(doc: PmNode, range: Range, shortest: number): ReadonlyMap<string, Range> {
    const { text, places } = lettersIn(doc, range);
    const cut = text.length < shortest ? undefined : this.#cuts.findLast(({ letters }) => letters === text);
    return new Map(
      [...(cut?.passages ?? [])]
        .filter(([, { from, to }]) => to > from)
        .map(([id, { from, to }]) => [id, { from: places[from]!, to: places[to - 1]! + 1 }]),
    );
  }
}

/** One for the window, as there is one clipboard. */
export const cutPassages = new CutPassages();
