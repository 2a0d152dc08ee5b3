import { Editor } from '@tiptap/core';
import { parseChapter } from '../../../src/window/editor/text/fromMarkdown.ts';
import { editorExtensions } from '../../../src/window/editor/text/schema.ts';

/** What the tests use of the window inside a page. */
export { closeHistory } from '@tiptap/pm/history';
export { TextSelection } from '@tiptap/pm/state';
export * from '../../../src/window/ai/rephrase/rephraseTool.ts';
export * from '../../../src/window/ai/review/reviewTool.ts';
export * from '../../../src/window/editor/comments/bookComments.ts';
export * from '../../../src/window/editor/comments/commentsTool.ts';
export * from '../../../src/window/editor/openChapter.ts';
export * from '../../../src/window/editor/pictures/addPictures.ts';
export * from '../../../src/window/editor/pictures/pictureFiles.ts';
export * from '../../../src/window/editor/saving/leftChapters.ts';
export * from '../../../src/window/editor/search/findState.ts';
export * from '../../../src/window/editor/search/searchTool.ts';
export * from '../../../src/window/editor/text/fromMarkdown.ts';
export * from '../../../src/window/editor/text/quotes.ts';
export * from '../../../src/window/editor/text/replaceStructured.ts';
export * from '../../../src/window/editor/text/textMap.ts';
export * from '../../../src/window/editor/text/toMarkdown.ts';
export * from '../../../src/window/kit/modals.ts';
export * from '../../../src/window/kit/unasked.ts';
export * from './revising.ts';

/** A live editor with the cursor at the first "|" of a text, or what is between two of them selected. */
export function editorWith(marked: string): Editor {
  const element = document.body.appendChild(document.createElement('div'));
  const editor = new Editor({ element, extensions: editorExtensions() });
  const { content } = parseChapter(editor.schema, marked);
  editor.view.dispatch(editor.state.tr.replaceWith(0, editor.state.doc.content.size, content));
  const places: number[] = [];
  editor.state.doc.descendants((node, pos) => {
    for (let at = node.text?.indexOf('|') ?? -1; at >= 0; at = node.text!.indexOf('|', at + 1)) places.push(pos + at);
  });
  const { tr } = editor.state;
  for (const place of places.toReversed()) tr.delete(place, place + 1);
  editor.view.dispatch(tr);
  const [from = 0, to = from + 1] = places;
  editor.commands.setTextSelection({ from, to: to - 1 });
  return editor;
}

/** The first bytes of a picture: enough for whoever does not look at it. */
export const PNG = new Uint8Array([0x89, 0x50]);
