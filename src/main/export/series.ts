import { seriesLine } from '../../shared/book/epubOptions.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { cleanSeriesPage } from '../../shared/export/seriesPage.ts';
import type { ExportPreview } from '../../shared/export/types.ts';
import type { Library } from '../library/index.ts';

/** The series that lists a book; none when it cannot be read. */
const seriesOf = async ({ characters }: Library, id: string) =>
  (await characters.seriesOfBook(id).catch(() => null))?.series;

/** A book's series line in the wording of its series; empty for none. */
export const seriesTextFor = async (library: Library, id: string, manifest: Manifest): Promise<string> =>
  seriesLine(manifest, (await seriesOf(library, id))?.numbering);

/** The series page of the book's series, for the export dialog. */
export async function seriesPageInfo(library: Library, id: string): Promise<ExportPreview['seriesPage']> {
  const series = await seriesOf(library, id);
  if (!series) return null;
  const { name, books, seriesPage } = series;
  return { id: series.id, name, books: books.length, page: cleanSeriesPage(seriesPage) };
}
