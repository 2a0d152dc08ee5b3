import { randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { PdfOptions } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import type { Canceled } from '../../shared/export/types.ts';
import type { PdfBuildNotices } from '../../shared/pdf/types.ts';
import type { Program } from '../app/program.ts';
import { PREVIEW_ORIGIN, previewDocuments } from '../app/schemes.ts';
import { requireAllRead } from '../library/index.ts';
import { controlNumber } from './controlNumber.ts';
import { exportBook } from './exportBook.ts';
import { PDF_CANCELED, type PdfBuilds } from './pdfBuilds.ts';
import { pdfDefaults } from './preview.ts';
import { newPreviewFolder } from './previewFolders.ts';
import { printedBook } from './printedBook.ts';

const BACKGROUND = '#4b4f54';

/** Builds the print PDF as an export would, and shows it in a window of its own. There is one such window at most. */
export async function showPdfPreview(
  program: Program,
  builds: PdfBuilds,
  id: string,
  pdf: PdfOptions,
  token?: string,
): Promise<PdfBuildNotices | Canceled> {
  const { library } = program;
  await library.updateMeta(id, { pdf });
  const book = await controlNumber(library, id);
  const { manifest } = book;
  requireAllRead(manifest, book.unread, 'The preview was not made');

  const index = pdfDefaults(manifest).index.enabled ? await library.readIndex(id) : null;
  const folder = await newPreviewFolder();
  const remove = () => rm(folder, { recursive: true, force: true }).catch(() => {});
  const build = builds.start(id, token);
  try {
    const file = join(folder, 'book.pdf');
    const printed = await printedBook(program, id, book, 'pdf');
    const notices = await exportBook(printed.manifest, printed.texts, 'pdf', file, {
      ...printed.options,
      indexTerms: index?.terms ?? null,
      onProgress: build.onProgress,
      signal: build.signal,
      isPassing: true,
    });
    await openPreview(program, textOf(manifest.title), file, remove);
    return { ...(notices as PdfBuildNotices), ...printed.notices };
  } catch (error) {
    await remove();
    if (error === PDF_CANCELED) return { canceled: true };
    throw error;
  } finally {
    build.done();
  }
}

/** Puts a new window in the place of the open one. The PDF lives as long as its window. */
async function openPreview(program: Program, title: string, file: string, remove: () => Promise<void>): Promise<void> {
  const isReplaced = program.preview?.close();
  const id = randomBytes(8).toString('hex');
  previewDocuments.set(id, file);
  const forget = () => {
    previewDocuments.delete(id);
    return remove();
  };
  try {
    const window = await program.openWindow!({
      url: `${PREVIEW_ORIGIN}/index.html?doc=${id}&title=${encodeURIComponent(title)}`,
      width: 1280,
      height: 1000,
      background: BACKGROUND,
    });
    const closed = new Promise<void>((done) => {
      window.once('closed', () => {
        if (program.preview === preview) program.preview = undefined;
        void forget().then(done);
      });
    });
    const preview = {
      async close() {
        void window.close();
        await closed;
      },
    };
    program.preview = preview;
    await isReplaced;
  } catch (error) {
    await forget();
    throw error;
  }
}
