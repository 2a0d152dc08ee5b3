/** The print PDF: what turns a book into pages, and pages into a file. */
export {
  type BookLayout,
  type ContentsEntry,
  type ContentsSlot,
  layoutBook,
} from './assembly.ts';
export { markPdfX, srgb } from './conformance.ts';
export { canEmbed, registerFamily } from './faces.ts';
export { assignFolios, type Folios, runningText } from './folios.ts';
export { caseText, Layout, takeLines } from './layout/index.ts';
export {
  type LaidOutPages,
  type LayoutRun,
  layoutPages,
  runLayout,
} from './layoutRun.ts';
export { fixPageMarkers, pageMarkers } from './pageMarkers.ts';
export type * from './pages.ts';
export {
  type DecodePicture,
  type EncodeJpeg,
  type PicturePainter,
  picturePainter,
} from './picturePainter.ts';
export { pictureResolution } from './pictureResolution.ts';
export { buildPdf, type PdfBuildOptions, type PdfBuildResult, referenceCounts } from './render/index.ts';
export { type PrintSection, sections } from './sections.ts';
export * from './text/index.ts';
