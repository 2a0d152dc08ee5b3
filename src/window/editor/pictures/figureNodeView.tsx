import type { Editor, EditorEvents, NodeViewRenderer, NodeViewRendererProps } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import type { NodeView } from '@tiptap/pm/view';
import { createRoot } from 'react-dom/client';
import { normalizeFigure, WRAPS } from '../../../shared/book/images/index.ts';
import type { Figure } from '../../../shared/book/types.ts';
import { FigureView } from './FigureView.tsx';
import type { FigureOptions } from './figure.ts';

/** Shows the pictures of a live editor, each in an element of its own. */
export const figureNodeView: NodeViewRenderer = (props) => new FigureNodeView(props);

/** The parts of a picture that the editor hears nothing of. */
const OWN_PARTS = '.figure-tools, .figure-caption, .figure-handle';

class FigureNodeView implements NodeView {
  readonly dom = document.createElement('figure');
  readonly #root = createRoot(this.dom);
  readonly #editor: Editor;
  readonly #getContext: FigureOptions['getContext'];
  readonly #getPos: () => number | undefined;
  #node: PmNode;
  #isSelected = false;
  /** The selection may have been left behind: tools show only while the writer is at the text or pressed the picture. */
  #isEditorFocused: boolean;
  #isPressed = false;

  constructor({ node, editor, extension, getPos }: NodeViewRendererProps) {
    this.#node = node;
    this.#editor = editor;
    this.#getContext = extension.options.getContext;
    this.#getPos = getPos;
    this.dom.dataset.type = 'figure';
    this.dom.className = 'ml-figure';
    this.#isEditorFocused = editor.isFocused;
    this.dom.addEventListener('mousedown', () => {
      this.#isPressed = true;
    });
    editor.on('focus', this.#takeFocus);
    editor.on('blur', this.#takeBlur);
    this.#draw();
  }

  readonly #takeFocus = () => this.#setFocused(true);
  readonly #takeBlur = ({ event: { relatedTarget } }: EditorEvents['blur']) =>
    this.#setFocused(relatedTarget instanceof Element && relatedTarget.closest('.ml-figure') !== null);

  #setFocused(isFocused: boolean): void {
    this.#isEditorFocused = isFocused;
    if (this.#isSelected) this.#draw();
  }

  #draw(): void {
    const figure = normalizeFigure(this.#node.attrs);
    for (const wrap of WRAPS) this.dom.classList.toggle(`wrap-${wrap}`, wrap === figure.wrap);
    this.dom.classList.toggle('selected', this.#isSelected);
    this.dom.style.width = `${figure.width}%`;
    this.#root.render(
      <FigureView
        figure={figure}
        context={this.#getContext()}
        element={this.dom}
        editor={this.#editor}
        isSelected={this.#isSelected}
        isWorkedOn={this.#isSelected && (this.#isEditorFocused || this.#isPressed)}
        onChange={(changes, run) => this.#change(changes, run)}
        onRemove={() => this.#remove()}
      />,
    );
  }

  #change(changes: Partial<Figure>, run?: object): void {
    const pos = this.#getPos();
    if (pos === undefined) return;
    const { tr } = this.#editor.state;
    for (const [name, value] of Object.entries(changes)) tr.setNodeAttribute(pos, name, value);
    if (run) tr.setMeta('composition', run); // the history makes one step of what one composition changed
    this.#editor.view.dispatch(tr);
    // Who goes on from the caption to the picture takes that change back first, and not the caption.
    if (!run && document.activeElement?.matches('.figure-caption')) this.#editor.view.focus();
  }

  #remove(): void {
    const pos = this.#getPos();
    if (pos === undefined) return;
    this.#editor.view.dispatch(this.#editor.state.tr.delete(pos, pos + this.#node.nodeSize));
    this.#editor.view.focus();
  }

  update(node: PmNode): boolean {
    if (node.type !== this.#node.type) return false;
    this.#node = node;
    this.#draw();
    return true;
  }

  selectNode(): void {
    this.#isSelected = true;
    this.#draw();
  }

  deselectNode(): void {
    this.#isSelected = false;
    this.#isPressed = false;
    this.#draw();
  }

  stopEvent({ target }: Event): boolean {
    return target instanceof Element && target.closest(OWN_PARTS) !== null;
  }

  ignoreMutation(): boolean {
    return true;
  }

  destroy(): void {
    this.#editor.off('focus', this.#takeFocus);
    this.#editor.off('blur', this.#takeBlur);
    // Not at once: the editor may go away while React draws.
    queueMicrotask(() => this.#root.unmount());
  }
}
