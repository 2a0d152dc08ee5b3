import type { Manifest } from '../../shared/book/types.ts';
import type { ExportFormat } from '../../shared/export/types.ts';
import type { ExportOptions } from './exportOptions.ts';
import type { Pictures } from './loadPictures.ts';
import { type Pieces, sizeOf } from './packed.ts';

/** A book in some format, whole and in memory, with what the writer should know of it. */
export interface MadeBook {
  data: Pieces;
  /** What lies in a folder beside the file: pictures by their path in there. */
  beside?: Map<string, Uint8Array>;
  bytes?: number;
  pictureBytes?: number;
  originalPictureBytes?: number;
}

export type Writer = (
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  options: ExportOptions & { pictures: Pictures },
) => Promise<MadeBook>;

/** Who writes which format. Each is loaded when it is needed; the print PDF has threads of its own. */
export const WRITERS: { readonly [Format in Exclude<ExportFormat, 'pdf'>]: () => Promise<Writer> } = {
  docx: async () => {
    const { buildDocx } = await import('./docx/package.ts');
    return async (m, texts, options) => ({ data: await buildDocx(m, texts, options) });
  },
  odt: async () => {
    const { buildOdt } = await import('./odt/package.ts');
    return async (m, texts, options) => ({ data: await buildOdt(m, texts, options) });
  },
  epub: async () => {
    const { buildEpubBook } = await import('./epub/epubBook.ts');
    const { shrinkPicture } = await import('./epub/shrinkPicture.ts');
    return async (m, texts, options) => {
      const made = await buildEpubBook(m, texts, { ...options, shrinkPicture }, options.pictures);
      return { ...made, bytes: sizeOf(made.data) };
    };
  },
  md: async () => {
    const { buildMarkdown, picturesBeside } = await import('./markdown.ts');
    return async (m, texts, options) => ({
      data: utf8(buildMarkdown(m, texts, options)),
      beside: await picturesBeside(options),
    });
  },
  txt: async () => {
    const { buildText } = await import('./text.ts');
    return async (m, texts, options) => ({ data: utf8(buildText(m, texts, options)) });
  },
};

const utf8 = (text: string): Pieces => [new TextEncoder().encode(text)];
