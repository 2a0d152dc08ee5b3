import { issuePcn, pcnForFileName } from '../../shared/book/pcn.ts';
import type { Manifest, PcnIssue } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import type { ExportFormat } from '../../shared/export/types.ts';
import type { BookTexts } from '../../shared/library/types.ts';
import { contentHash, folderNameFor, type Library } from '../library/index.ts';

export interface NumberedBook extends BookTexts {
  /** Fingerprint of what the book prints. */
  hash: string;
  /** None when the book's control number is off. */
  issued: PcnIssue | null;
}

/** A book loaded for export, with the control number that the export gets. Nothing is stored. */
export async function controlNumber(library: Library, id: string): Promise<NumberedBook> {
  const [book, sources] = await Promise.all([library.loadAllChapters(id), library.getSources(id)]);
  const hash = await contentHash(book.manifest, book.texts, sources);
  return { ...book, hash, issued: book.manifest.pcnEnabled ? issuePcn(book.manifest, hash) : null };
}

/** Whether an export has the number of the last one again. A fixed number is new once, too. */
export const isSameNumber = ({ manifest, issued }: NumberedBook): boolean =>
  issued?.reused === true && issued.pcn === textOf(manifest.pcnLast);

/** The file name of an export: the title as a folder name, and the control number where the book has one. */
export function exportName(manifest: Manifest, pcn: string, format: ExportFormat): string {
  const number = manifest.pcnEnabled ? pcnForFileName(pcn) : '';
  return `${folderNameFor(textOf(manifest.title))}${number && `-${number}`}.${format}`;
}
