import type { Node as PmNode, Schema } from '@tiptap/pm/model';

interface TextNode extends PmNode {
  text: string;
  withText(text: string): TextNode;
}

/**
 * Has texts cut and nothing more. With every key the editor cuts the paragraph that is written in at each of its
 * highlights, and by itself it has the browser look every piece up among all strings that are in use, to spare memory: in a
 * long paragraph that takes longer than everything else about the key.
 */
export function cutPlainly(schema: Schema): void {
  Object.assign(Object.getPrototypeOf(schema.text(' ')), {
    cut(this: TextNode, from = 0, to = this.text.length): TextNode {
      return from === 0 && to === this.text.length ? this : this.withText(this.text.slice(from, to));
    },
  });
}
