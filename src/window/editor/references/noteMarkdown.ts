import type { Node as PmNode } from '@tiptap/pm/model';
import { docToMarkdown } from '../text/toMarkdown.ts';

/** How an empty paragraph is written. */
const BLANK = '&nbsp;';

/** The text of a note that stands in an editor of its own, without empty paragraphs. */
export const noteMarkdown = (doc: PmNode): string =>
  docToMarkdown(doc)
    .split(/\n{2,}/)
    .filter((block) => block.trim() && block.trim() !== BLANK)
    .join('\n\n')
    .trim();
