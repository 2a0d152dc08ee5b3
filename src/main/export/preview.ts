import { openNotes } from '../../shared/book/comments.ts';
import { authorLine, fictionText, hasCopyrightInfo, isbnLine } from '../../shared/book/copyright.ts';
import { cleanPictureDescriptions, ebookIsbns, mergeEpubOptions } from '../../shared/book/epubOptions.ts';
import { bookLanguage } from '../../shared/book/languages.ts';
import { mdWordCount } from '../../shared/book/markdown/index.ts';
import { mergePdfOptions } from '../../shared/book/pdfOptions/index.ts';
import { allChapters, runningSample } from '../../shared/book/structure/index.ts';
import type { Manifest, PdfOptions } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import { type ExportPictures, type ExportPreview, FORMATS } from '../../shared/export/types.ts';
import type { Program } from '../app/program.ts';
import type { Library } from '../library/index.ts';
import { fontAvailability } from '../pdf/fonts/fonts.ts';
import { documentsDir } from '../settings/paths.ts';
import { controlNumber, exportName, isSameNumber } from './controlNumber.ts';
import { seriesPageInfo, seriesTextFor } from './series.ts';

/** A book's PDF options for a build. Fiction has no index until the writer wants one. */
export function pdfDefaults(manifest: Manifest): PdfOptions {
  const options = mergePdfOptions(manifest.pdf);
  options.index.enabled ??= fictionText(manifest) === '';
  return options;
}

/** What is known of a book before it is exported. Nothing is stored. */
export async function exportPreview({ library, settings }: Program, id: string): Promise<ExportPreview> {
  const book = await controlNumber(library, id);
  const { manifest: m, texts, issued } = book;
  const [notes, index, cover, series, seriesPage] = await Promise.all([
    library.getNotes(id),
    library.readIndex(id),
    library.coverFile(id),
    seriesTextFor(library, id, m),
    seriesPageInfo(library, id),
  ]);
  const pcn = issued?.pcn ?? '';
  return {
    pcn,
    pcnReused: isSameNumber(book),
    pcnMode: m.pcnMode,
    pcnEnabled: m.pcnEnabled,
    lastPcn: textOf(m.pcnLast),
    hasCopyright: hasCopyrightInfo(m),
    fiction: fictionText(m) !== '',
    names: Object.fromEntries(FORMATS.map((format) => [format, exportName(m, pcn, format)])) as ExportPreview['names'],
    lastExportDir: settings.lastExportDir || documentsDir(),
    pdf: pdfDefaults(m),
    hasCover: cover !== null,
    fonts: await fontAvailability(),
    words: Object.values(texts).reduce((sum, md) => sum + mdWordCount(md), 0),
    chapters: allChapters(m).length,
    sceneBreaks: settings.exportSceneBreaks,
    docPage: settings.exportDocPage,
    openNotes: Object.values(openNotes(notes)).flat().length,
    book: {
      title: textOf(m.title),
      subtitle: textOf(m.subtitle),
      authorLine: authorLine(m),
      publisher: textOf(m.publisher),
      language: bookLanguage(m),
      running: runningSample(m),
    },
    index: index && {
      generated: index.generated,
      provider: index.provider,
      model: index.model,
      entries: index.entries,
      preview: index.preview ?? [],
    },
    epub: mergeEpubOptions(m.epub),
    language: bookLanguage(m),
    series,
    seriesPage,
    ebookIsbns: ebookIsbns(m).map(isbnLine),
    banner: settings.exportBanner !== false,
  };
}

/** Each picture of a book once, where it is first used, for what readers are told of it. */
export async function exportPictures(library: Library, id: string): Promise<ExportPictures> {
  const [{ pictures }, { dir }] = await Promise.all([library.bookPictures(id), library.locate(id)]);
  const manifest = await library.readManifest(dir);
  const titles = new Map(allChapters(manifest).map(({ chapter }) => [chapter.id, textOf(chapter.title)]));
  const first = new Map(pictures.toReversed().map((use) => [use.src, use]));
  return {
    pictures: pictures
      .filter((use) => first.get(use.src) === use)
      .map(({ src, caption, chapterId, found, width, height, bytes }) => ({
        ...{ src, caption, chapter: titles.get(chapterId) ?? '' },
        // No e-book takes a GIF, which only another program can have put there.
        ...(found && width > 0 && !/\.gif$/i.test(src)
          ? { found, width, height, bytes }
          : { found: false, width: 0, height: 0, bytes: 0 }),
      })),
    descriptions: cleanPictureDescriptions(manifest.pictureDescriptions),
  };
}
