import type { exportRequests } from '../../shared/channels/export.ts';
import { type Program, send } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { PdfBuilds } from '../export/pdfBuilds.ts';
import { PictureResolutions } from '../export/pictureResolutions.ts';
import { exportPictures, exportPreview } from '../export/preview.ts';
import { showPdfPreview } from '../export/previewWindow.ts';
import { epubSize } from '../export/printedBook.ts';
import { runExport } from '../export/run.ts';
import { BookIndexes } from '../indexer/bookIndexes.ts';
import { addFontFiles, addInstalledFont, installedFonts, removeFont } from '../pdf/fonts/addFonts.ts';
import { fontAvailability, fontData } from '../pdf/fonts/fonts.ts';

/** Exports, the print PDF with its fonts, and the index. */
export function exportHandlers(program: Program): Handlers<keyof typeof exportRequests> {
  const { library } = program;
  const builds = new PdfBuilds((progress) => send(program, 'export:progress', progress));
  const indexes = new BookIndexes(program);
  const resolutions = new PictureResolutions(library);
  return {
    'export:preview': (id) => exportPreview(program, id),
    'export:pictures': (id) => exportPictures(library, id),
    'export:run': (id, format, request) => runExport(program, builds, id, format, request),
    'export:pdfPreview': (id, options, token) => showPdfPreview(program, builds, id, options, token),
    'export:epubSize': (id, options) => epubSize(program, id, options),
    'export:cancel'(id, token) {
      builds.cancel(id, token);
      return true;
    },

    'index:generate': (id, request) => indexes.generate(id, request),
    'index:cancel'(id) {
      indexes.cancel(id);
      return true;
    },
    'index:removeEntry': (id, heading) => library.removeIndexEntry(id, heading),
    'index:get': (id) => library.readIndex(id),
    async 'index:clear'(id) {
      await library.saveIndex(id, null);
      return null;
    },

    async 'pdf:picturePreview'(id, src, settings) {
      const { picturePreview } = await import('../pdf/pictures/picturePreview.ts');
      return picturePreview(await library.imageFile(id, src), settings);
    },
    async 'pdf:pictureResolution'(id, options) {
      return { pictures: await resolutions.find(id, options) };
    },
    'pdf:fonts': fontAvailability,
    'fonts:list': fontAvailability,
    'fonts:data': fontData,
    'fonts:installed': installedFonts,
    'fonts:addInstalled': (family) => addInstalledFont(program, family),
    'fonts:addFiles': () => addFontFiles(program),
    'fonts:remove': (id) => removeFont(program, id),
  };
}
