import type { Node as PmNode } from '@tiptap/pm/model';
import type { Range } from '../marks/anchors.ts';

/** Texts by their letters and signs alone: blanks get lost on the way through the clipboard, and at the ends of paragraphs in a file. */

/** Single words stand in many places. A stretch of so many letters is the one that stood there before. */
export const UNMISTAKABLE = 30;

const known = new WeakMap<PmNode, string>();

/** The letters of a paragraph, worked out once for as long as it stays as it is. */
export function lettersOf(node: PmNode): string {
  let letters = known.get(node);
  if (letters === undefined) {
    letters = node.textContent.replaceAll(/\s+/g, '');
    known.set(node, letters);
  }
  return letters;
}

/** The letters of a stretch, and where each of them stands. */
export function lettersIn(doc: PmNode, { from, to }: Range): { text: string; places: number[] } {
  let text = '';
  const places: number[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    const start = Math.max(0, from - pos);
    for (const { 0: letter, index } of node.text?.slice(start, to - pos).matchAll(/\S/g) ?? []) {
      text += letter;
      places.push(pos + start + index);
    }
  });
  return { text, places };
}
