import type { Node } from '@tiptap/pm/model';
import { type ChapterRef, noteCitations } from '../../shared/book/markdown/index.ts';

/** The notes and citations of an open chapter, in text order. */
export function documentRefs(doc: Node): ChapterRef[] {
  const refs: ChapterRef[] = [];
  doc.descendants(({ type, attrs }) => {
    if (type.name === 'citeRef') refs.push({ cite: attrs.items });
    else if (type.name === 'noteRef') refs.push({ note: attrs.text, cites: noteCitations(attrs.text) });
  });
  return refs;
}
