import type {
  ConversionView,
  ImportAnalysis,
  ImportedBook,
  ImportRequest,
  PdfTextPages,
  ReplacedBook,
  ReplaceManuscriptRequest,
} from '../import/types.ts';
import { request } from './define.ts';

/** Manuscripts in. */
export const importRequests = {
  'import:pick': request<() => string | null>(),
  /** Gives an address at which the window can fetch the file once. */
  'import:readPdf': request<(file: string) => string>(),
  /** Hands over some pages of a PDF, as JSON, from a page on. What `import:analyze` needs of one comes before it. */
  'import:pdfPages': request<(file: string, from: number, pages: string) => void>(),
  'import:analyze': request<(file: string, extra?: { pdf?: PdfTextPages['fonts'] }) => ImportAnalysis>(),
  /** Ends the reading of a manuscript for which nobody waits any more. */
  'import:stop': request<() => void>(),
  'import:commit': request<(book: ImportRequest) => ImportedBook>({ writes: 'newBook' }),
  'book:replaceManuscript': request<(id: string, manuscript: ReplaceManuscriptRequest) => ReplacedBook>({
    writes: 'book',
  }),
  'pdfconvert:pages': request<(file: string) => number>({ needs: 'ai' }),
  'pdfconvert:start': request<(file: string, provider: string, model: string) => ConversionView>({ needs: 'ai' }),
  'pdfconvert:list': request<() => ConversionView[]>(),
  'pdfconvert:resume': request<(jobId: string) => ConversionView>({ needs: 'ai' }),
  'pdfconvert:stop': request<() => boolean>(),
  'pdfconvert:discard': request<(jobId: string) => boolean>(),
  'pdfconvert:reveal': request<(file: string) => boolean>(),
};
