/** The print PDF: what turns a book into pages, and pages into a file. */

export { assignFolios, type Folios } from '../../shared/pdf/folios.ts';
export { runningText } from '../../shared/pdf/furniture.ts';
export { markPdfX, srgb } from './conformance.ts';
export { canEmbed, registerFamily } from './fonts/faces.ts';
export { Layout } from './layout/index.ts';
export { takeLines } from './layout/lines.ts';
export { fixPageMarkers, pageMarkers } from './layout/pageMarkers.ts';
export { caseText } from './layout/paragraphs.ts';
export {
  type LaidOutPages,
  type LayoutRun,
  layoutPages,
  runLayout,
} from './layoutRun.ts';
export type * from './pages.ts';
export {
  type DecodePicture,
  type EncodeJpeg,
  type PicturePainter,
  picturePainter,
} from './pictures/picturePainter.ts';
export { pictureResolution } from './pictures/pictureResolution.ts';
export { buildPdf, type PdfBuildOptions, type PdfBuildResult, referenceCounts } from './render/index.ts';
export {
  type BookLayout,
  type ContentsEntry,
  type ContentsSlot,
  layoutBook,
} from './sections/assembly.ts';
export { type PrintSection, sections } from './sections/sections.ts';
export * from './text/index.ts';
