import type { Node as PmNode } from '@tiptap/pm/model';
import { chapterSchema } from '../../../src/window/editor/text/schema.ts';

export const schema = chapterSchema();

export const note = schema.node('noteRef', { text: 'A note.' });

/** A paragraph of words and of what stands between them. */
export const p = (...content: (string | PmNode)[]) =>
  schema.node(
    'paragraph',
    null,
    content.map((part) => (typeof part === 'string' ? schema.text(part) : part)),
  );

export const doc = (...blocks: PmNode[]) => schema.node('doc', null, blocks);
