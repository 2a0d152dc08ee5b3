import { isPdfX, mergePdfOptions } from '../book/pdfOptions/index.ts';
import type { PdfOptions } from '../book/types.ts';

/** A book's saved options, without what its PDF type has no place for: the marks of a draft, and a cover for a printer. */
export function optionsInEffect(rawOpts: unknown): PdfOptions {
  const o = mergePdfOptions(rawOpts);
  return {
    ...o,
    draft: o.output === 'standard' ? o.draft : { ...o.draft, mode: 'none', marks: false, notes: false },
    includeCover: o.includeCover && !isPdfX(o),
  };
}
