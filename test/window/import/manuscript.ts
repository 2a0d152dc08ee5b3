import type { ImportAnalysis, ImportPictureView, ImportSection } from '../../../src/shared/import/types.ts';

/** A section that detection found, `id` being its text, too. */
export const section = (id: string, changes: Partial<ImportSection> = {}): ImportSection => ({
  ...{ id, kind: 'chapter', title: '', md: `${id}\n`, words: 1, preview: id, headingMd: '', warnings: [] },
  ...changes,
});

export const picture = (
  id: string,
  sectionId: string,
  changes: Partial<ImportPictureView> = {},
): ImportPictureView => ({
  ...{ id, sectionId, name: `${id}.png`, caption: '', italicCaption: false, format: 'PNG', supported: true },
  ...{ width: 9, height: 9, bytes: 9, thumb: '', ...changes },
});

/** An analysis as the main process gives it. */
export const analysis = (sections: ImportSection[], changes: Partial<ImportAnalysis> = {}): ImportAnalysis => ({
  ...{ sourcePath: '/in/weir.docx', sourceName: 'weir.docx', format: 'docx', title: 'Weir', fileTitle: 'weir' },
  ...{ author: '', subtitle: '', cover: null, pdf: null, meta: {}, sections, warnings: [], confidence: 'high' },
  ...{ strategy: 'chapter-headings', totalWords: 3, images: [], imageToken: 't1', fileModified: '', ...changes },
});
