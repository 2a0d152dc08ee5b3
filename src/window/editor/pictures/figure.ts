import { mergeAttributes, Node, type NodeViewRenderer } from '@tiptap/core';
import {
  type FigureInput,
  figureAttributes,
  figureDefaults,
  normalizeFigure,
} from '../../../shared/book/images/index.ts';
import type { Figure } from '../../../shared/book/types.ts';
import { goOnBehind } from '../text/goOnBehind.ts';

/** What a picture in the text needs to know of its book. */
export interface FigureContext {
  bookId: string;
  /** The width of the printed text in inches; 0 when it is not known. */
  textWidthIn: number;
}

export interface FigureOptions {
  getContext: () => Partial<FigureContext>;
  /** How the live editor shows a picture; without it there is only its HTML form. */
  view: NodeViewRenderer | null;
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    figure: {
      /** Puts a picture in the place of the selection. */
      insertFigure: (figure: FigureInput) => ReturnType;
    };
  }
}

/** Blocks that chapter text knows only between its other blocks: inside a quote or a list they would not read back. */
export const STANDALONE = 'standalone';

/** A picture. Its attributes are kept as they were set: read them through `normalizeFigure`. */
export const figure = Node.create<FigureOptions>({
  name: 'figure',
  group: STANDALONE,
  atom: true,
  draggable: true,

  addOptions: () => ({ getContext: () => ({}), view: null }),

  addAttributes() {
    const defaults = Object.entries(figureDefaults());
    // The whole record is read and written at once, below.
    return Object.fromEntries(
      defaults.map(([name, value]) => [name, { default: value, parseHTML: () => null, rendered: false }]),
    );
  },

  parseHTML: () => [{ tag: 'figure[data-type="figure"]', getAttrs: (element) => readFigure(element) }],

  renderHTML({ node, HTMLAttributes }) {
    const figure = normalizeFigure(node.attrs);
    return ['figure', mergeAttributes(HTMLAttributes, figureAttributes(figure)), ['figcaption', {}, figure.caption]];
  },

  addNodeView() {
    return this.options.view;
  },

  addCommands() {
    return {
      insertFigure:
        (attributes) =>
        ({ tr, dispatch }) => {
          if (!dispatch) return true;
          const { figure } = tr.doc.type.schema.nodes;
          goOnBehind(tr.replaceSelectionWith(figure!.create(normalizeFigure(attributes)), false));
          tr.scrollIntoView();
          return true;
        },
    };
  },
});

function readFigure(element: HTMLElement): Figure {
  const { src, wrap, width, rotate, flip = '', turncaption } = element.dataset;
  const caption = element.querySelector('figcaption')?.textContent ?? element.querySelector('textarea')?.value;
  return normalizeFigure({
    src,
    caption,
    wrap,
    width: Number(width),
    rotate: Number(rotate),
    flipH: flip.includes('h'),
    flipV: flip.includes('v'),
    turnCaption: turncaption,
  });
}
