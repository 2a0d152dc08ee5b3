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

interface Stretch extends Range {
  doc: PmNode;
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

  /**
   * Where the passages stand in a text that has come in, when one of at least so many letters that was taken out did. It may
   * have come into the middle of what stood there before.
   */
  placesIn(now: Stretch, before: Stretch, shortest: number): ReadonlyMap<string, Range> {
    const { text, places } = lettersIn(now.doc, now);
    const old = lettersIn(before.doc, before).text;
    for (const { letters, passages } of this.#cuts.toReversed()) {
      if (letters.length < shortest || text.length > letters.length + old.length) continue;
      for (let at = text.indexOf(letters); at >= 0; at = text.indexOf(letters, at + 1)) {
        const [head, tail] = [text.slice(0, at), text.slice(at + letters.length)];
        if (!old.startsWith(head) || !old.endsWith(tail)) continue;
        return new Map(
          [...passages]
            .filter(([, { from, to }]) => to > from)
            .map(([id, { from, to }]) => [id, { from: places[at + from]!, to: places[at + to - 1]! + 1 }]),
        );
      }
    }
    return new Map();
  }
}

/** One for the window, as there is one clipboard. */
export const cutPassages = new CutPassages();
