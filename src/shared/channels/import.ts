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
  'import:readPdf': request<(file: string) => Uint8Array>(),
  'import:analyze': request<(file: string, extra?: { pdf?: PdfTextPages }) => ImportAnalysis>(),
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
