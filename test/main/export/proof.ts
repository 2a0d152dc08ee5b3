import type { TestContext } from 'node:test';
import { loadBanner } from '../../../src/main/export/banner.ts';
import type { ExportOptions } from '../../../src/main/export/exportOptions.ts';
import { loadPictures } from '../../../src/main/export/loadPictures.ts';
import { exportReferences } from '../../../src/main/references/exportReferences.ts';
import { openNotes } from '../../../src/shared/book/comments.ts';
import type { Manifest } from '../../../src/shared/book/types.ts';
import { PROOF_ID, proofBook } from '../../fixtures/proofBook.ts';
import { bookshelf } from '../library/shelf.ts';

/** The proof book with all that its writers are given. */
export async function proof(t: TestContext, details: Partial<Manifest> = {}) {
  const { library } = await bookshelf(t, await proofBook(details));
  const { manifest, texts, dir } = await library.loadAllChapters(PROOF_ID);
  const options = {
    pcn: 'HB-2',
    bookDir: dir,
    banner: await loadBanner(),
    refs: await exportReferences(library, PROOF_ID, manifest, texts),
    notes: openNotes(await library.getNotes(PROOF_ID)),
    includeNotes: true,
    pictures: await loadPictures(dir, texts),
  } satisfies ExportOptions;
  return { library, manifest, texts, options };
}
