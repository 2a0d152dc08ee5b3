import { type ImportParagraph, type ImportRun, paragraphOf } from '../../../shared/import/paragraphs.ts';
import { classify } from './classify.ts';
import { bareNumber } from './headings.ts';

/**
 * A heading that its writer broke into lines is one title all the same: "The Storm / at the Weir". A number on the first
 * line is the chapter's, and becomes a heading of its own.
 */
export function headingLines(para: ImportParagraph): ImportParagraph[] {
  const { level, runs, text } = para;
  if (!level || !text.includes('\n') || classify(para).type !== 'text') return [para];
  const lineEnd = runs.findIndex(({ br }) => br);
  const isNumbered = bareNumber(text.slice(0, text.indexOf('\n'))) !== null;
  const parts = isNumbered ? [runs.slice(0, lineEnd), runs.slice(lineEnd + 1)] : [runs];
  const lines = parts.map((part, at): ImportParagraph => {
    const line = paragraphOf(part.map((run): ImportRun => (run.br ? { text: ' ' } : run)));
    return { ...para, ...line, level, center: para.center, pageBreakBefore: at === 0 && para.pageBreakBefore };
  });
  return lines.every((line) => ['heading', 'number'].includes(classify(line).type)) ? lines : [para];
}
