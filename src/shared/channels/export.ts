import type { AiResult } from '../ai/types.ts';
import type { EpubOptions, PdfOptions, PictureAdjustment, PictureResolution } from '../book/types.ts';
import type {
  Canceled,
  EpubSize,
  ExportFormat,
  ExportPictures,
  ExportPreview,
  ExportRequest,
  ExportResult,
} from '../export/types.ts';
import type {
  AddedFonts,
  CustomFont,
  FontChoice,
  FontData,
  IndexAnswer,
  IndexData,
  IndexRequest,
  InstalledFont,
  PdfBuildNotices,
} from '../pdf/types.ts';
import { request } from './define.ts';

/** Books out: every export, the print PDF with its fonts, and the index. */
export const exportRequests = {
  'export:preview': request<(id: string) => ExportPreview>(),
  'export:run': request<(id: string, format: ExportFormat, options: ExportRequest) => ExportResult | Canceled>({
    writes: 'book',
    untilDone: false, // but for the file itself, once the writer has chosen its place
  }),
  'export:pdfPreview': request<(id: string, options: PdfOptions, token?: string) => PdfBuildNotices | Canceled>({
    writes: 'book',
    untilDone: false,
  }),
  'export:cancel': request<(id: string, token?: string) => boolean>(),
  'export:pictures': request<(id: string) => ExportPictures>(),
  'export:epubSize': request<(id: string, options: EpubOptions) => EpubSize>(),

  'pdf:fonts': request<() => FontChoice[]>(),
  'pdf:picturePreview':
    request<(id: string, src: string, settings?: Partial<PictureAdjustment>) => { before: string; after: string }>(),
  'pdf:pictureResolution': request<(id: string, options?: PdfOptions | null) => { pictures: PictureResolution[] }>(),

  'index:get': request<(id: string) => IndexData | null>(),
  'index:generate': request<(id: string, options: IndexRequest) => AiResult<IndexAnswer>>({
    writes: 'book',
    needs: 'ai',
  }),
  'index:cancel': request<(id: string) => boolean>(),
  'index:clear': request<(id: string) => null>({ writes: 'book' }),
  'index:removeEntry': request<(id: string, heading: string) => IndexData | null>({ writes: 'book' }),

  'fonts:list': request<() => FontChoice[]>(),
  'fonts:installed': request<() => InstalledFont[]>(),
  'fonts:addInstalled': request<(family: string) => CustomFont>({ writes: 'fonts' }),
  'fonts:addFiles': request<() => AddedFonts | Canceled>({ writes: 'fonts' }),
  'fonts:remove': request<(id: string) => boolean>({ writes: 'fonts' }),
  'fonts:data': request<(id: string) => FontData | null>(),
};
