import type { EditorView } from '@tiptap/pm/view';

/** So close to an edge of the page a place counts as out of sight. */
const EDGE = 40;

/** Brings a place in the text a third of the way down the page, unless it is in sight. */
export function bringIntoView(view: EditorView, position: number): void {
  const desk = view.dom.closest('.desk');
  if (!desk) return;
  const page = desk.getBoundingClientRect();
  const { top, bottom } = view.coordsAtPos(position);
  if (top < page.top + EDGE || bottom > page.bottom - EDGE) desk.scrollTop += top - page.top - page.height / 3;
}
