import { authorLine } from '../../shared/book/copyright.ts';
import { seriesLine } from '../../shared/book/epubOptions.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import { addSeriesPage, cleanSeriesPage, type ListedBook } from '../../shared/export/seriesPage.ts';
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

/** A book as its exports print it: with the page about its series, when the series asks for one. Nothing is stored. */
export async function withSeriesPage(
  library: Library,
  id: string,
  manifest: Manifest,
  texts: Record<string, string>,
): Promise<{ manifest: Manifest; texts: Record<string, string> }> {
  const series = await seriesOf(library, id);
  const page = cleanSeriesPage(series?.seriesPage);
  if (!series || !page.enabled) return { manifest, texts };
  const books = await Promise.all(
    series.books.map((book) =>
      book.id === id
        ? listed(manifest)
        : readListed(library, book.id).catch(() => ({ title: book.title, author: '', number: '' })),
    ),
  );
  return addSeriesPage(manifest, texts, { series, page, books });
}

const listed = (m: Manifest): ListedBook => ({
  title: textOf(m.title),
  author: authorLine(m),
  number: textOf(m.seriesNumber),
});

async function readListed(library: Library, id: string): Promise<ListedBook> {
  const { dir } = await library.locate(id);
  return listed(await library.readManifest(dir));
}
