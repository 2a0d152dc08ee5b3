import { noteMarker } from '../../../shared/book/references/numbering.ts';
import type { BookReferences } from '../../../shared/references/bookReferences.ts';
import type { LayoutPage } from '../pages.ts';
import { noteLabel } from '../text/index.ts';

/** The markers of the notes that are numbered again on each page, from the pages that they came to stand on. */
export function pageMarkers(pages: readonly LayoutPage[], refs: BookReferences): Map<string, string> {
  const markers = new Map<string, string>();
  for (const page of pages) {
    const counts = new Map<string, number>();
    for (const id of page.markers ?? []) {
      const note = refs.notes.get(id);
      if (note?.numbering !== 'page') continue;
      const count = (counts.get(note.series) ?? 0) + 1;
      counts.set(note.series, count);
      markers.set(id, noteMarker(count, note.markers));
    }
  }
  return markers;
}

/** Writes new markers into finished pages. Nothing is measured again: a marker is a character or two wide. */
export function fixPageMarkers(
  pages: readonly LayoutPage[],
  refs: BookReferences,
  markers: ReadonlyMap<string, string>,
): void {
  for (const op of pages.flatMap((page) => page.ops)) {
    if (op.t !== 'text') continue;
    const inText = op.ref && markers.get(op.ref);
    const atNote = op.label && markers.get(op.label);
    const note = op.label && refs.notes.get(op.label);
    if (inText) op.text = inText;
    if (atNote && note) op.text = noteLabel(note, atNote);
  }
}
