/** What the tests use of the editor inside a page. */
export { Editor } from '@tiptap/core';
export { NodeSelection, TextSelection } from '@tiptap/pm/state';
export * from '../../../src/window/editor/fromMarkdown.ts';
export * from '../../../src/window/editor/pictures.ts';
export * from '../../../src/window/editor/replaceStructured.ts';
export * from '../../../src/window/editor/schema.ts';
export * from '../../../src/window/editor/textMap.ts';
export * from '../../../src/window/editor/toMarkdown.ts';
