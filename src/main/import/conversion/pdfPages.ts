import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { readWhole } from '../../disk.ts';
import { messageOf } from '../../libraryError.ts';
import { answerJobs } from '../../threads/answerJobs.ts';

// The thread that takes pages out of PDFs: a scan can be larger than the program around it.

export interface PagesJob {
  file: string;
  /** Pages to make a PDF of, counted from 1; without them the pages are only counted. */
  range?: { from: number; to: number };
}

export interface PdfPages {
  /** Of the whole file. */
  count: number;
  pdf?: Uint8Array;
}

async function open(file: string): Promise<PDFDocument> {
  const bytes = await readWhole(file).catch(() => {
    throw new Error(`The PDF could not be read (${file.split(/[\\/]/).at(-1)}). Is it still there?`);
  });
  try {
    const document = await PDFDocument.load(bytes, { updateMetadata: false });
    document.getPageCount(); // of a damaged file, this fails
    return document;
  } catch (error) {
    const said = messageOf(error);
    throw new Error(
      /encrypt/i.test(said)
        ? 'This PDF is password-protected or encrypted. Open it in a PDF editor, save a copy without protection, and convert that.'
        : `This file could not be read as a PDF (${said}).`,
    );
  }
}

async function pagesOf({ file, range }: PagesJob): Promise<PdfPages> {
  const whole = await open(file);
  const count = whole.getPageCount();
  if (!range) return { count };
  const numbers = Array.from({ length: range.to - range.from + 1 }, (_, at) => range.from - 1 + at).filter(
    (number) => number < count,
  );
  // Links and article threads lead to other pages, which would come along with all their pictures.
  for (const number of numbers) for (const key of ['Annots', 'B']) whole.getPage(number).node.delete(PDFName.of(key));
  const part = await PDFDocument.create({ updateMetadata: false });
  for (const page of await part.copyPages(whole, numbers)) part.addPage(page);
  return { count, pdf: await part.save() };
}

answerJobs<PagesJob, PdfPages>(pagesOf, ({ pdf }) => (pdf ? [pdf] : []));
