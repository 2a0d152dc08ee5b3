import type { Node as PmNode } from '@tiptap/pm/model';
import { notePlainText } from '../../../shared/book/markdown/index.ts';

/** The words of a chapter that are not in its text: a search counts them, and nothing there is replaced. */
export interface OtherTexts {
  notes: readonly string[];
  captions: readonly string[];
}

export function otherTextsIn(doc: PmNode): OtherTexts {
  const notes: string[] = [];
  const captions: string[] = [];
  doc.descendants(({ type, attrs }) => {
    if (type.name === 'noteRef') notes.push(notePlainText(attrs.text));
    if (type.name === 'figure' && attrs.caption) captions.push(attrs.caption);
  });
  return { notes, captions };
}

/** How many matches are in other texts than those of the chapters. */
export type OtherMatches = Record<'notes' | 'captions' | 'titles', number>;

/** A sentence on them, behind what is said of the chapters; empty without any. */
export function otherMatchesText(found: OtherMatches): string {
  const places = Object.entries(found).filter(([, count]) => count > 0);
  if (!places.length) return '';
  const list = new Intl.ListFormat('en').format(places.map(([name, count]) => `${count} in ${name}`));
  const isOne = places.length === 1 && places[0]![1] === 1;
  return ` ${list}, which ${isOne ? 'is left as it is' : 'are left as they are'}.`;
}
