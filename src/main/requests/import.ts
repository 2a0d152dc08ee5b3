import type { importRequests } from '../../shared/channels/import.ts';
import { pickedAddress } from '../app/pickedFiles.ts';
import type { Program } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { fileSize } from '../disk.ts';
import { ImportReview } from '../import/analysis/index.ts';
import { importedSections } from '../import/commit/importedSections.ts';
import { newBookDetails } from '../import/commit/newBookDetails.ts';
import { roomFor } from '../import/commit/roomFor.ts';
import { COVER } from '../library/paths.ts';

const TYPES = [
  {
    name: 'Manuscripts, e-books and PDFs',
    extensions: ['docx', 'doc', 'odt', 'epub', 'pdf', 'md', 'markdown', 'txt'],
  },
  { name: 'All files', extensions: ['*'] },
];
const LARGEST_PDF = 400 * 1024 * 1024;

type ManuscriptChannel = Exclude<keyof typeof importRequests, `pdfconvert:${string}`>;

/** Manuscripts in: read, reviewed in the window, and made into a book. */
export function importHandlers(program: Program): Handlers<ManuscriptChannel> {
  const { library, desktop } = program;
  const review = new ImportReview();
  return {
    async 'import:pick'() {
      return (await desktop.showDialog({ kind: 'open', title: 'Import a manuscript', types: TYPES }))[0] ?? null;
    },
    async 'import:readPdf'(file) {
      if (!/\.pdf$/i.test(file)) throw new Error('Not a PDF file.');
      if (((await fileSize(file)) ?? 0) > LARGEST_PDF)
        throw new Error('This PDF is larger than 400 MB, too large to import.');
      return pickedAddress(file);
    },
    'import:pdfPages': (file, from, pages) => review.addPdfPages(file, from, pages),
    'import:analyze': (file, { pdf } = {}) => review.analyze(file, pdf),
    'import:stop': () => review.stop(),

    async 'import:commit'(request) {
      const { author, subtitle, meta, images, useCover, conflict } = request;
      const { structure, files, importedPictures } = importedSections(review, request);
      const cover = useCover ? review.picturesOf(images.token)?.cover : null;
      if (cover) files.set(COVER, cover);
      const details = { ...newBookDetails(meta), ...(cover && { cover: COVER }) };
      const room = await roomFor(library, request.title.trim(), conflict);
      const manifest = await library.createBook({ ...room, author, subtitle, meta: details, structure, files });
      if (room.predecessor?.goesTo === 'bin') program.cloud?.noteDeleted(room.predecessor.id).catch(() => {});
      review.end(images.token);
      return { ...manifest, importedPictures, coverSet: Boolean(cover) };
    },

    async 'book:replaceManuscript'(id, request) {
      const { archiveTitle, patch, base, images } = request;
      const { structure, files, importedPictures } = importedSections(review, request);
      const { manifest, archived } = await library.replaceManuscript(id, {
        ...{ structure, files },
        archiveTitle: archiveTitle.trim(),
        ...(patch && { patch }),
        ...(base && { base }),
      });
      if (archived) program.cloud?.markDirty(archived);
      review.end(images.token);
      return { ...manifest, importedPictures, archived };
    },
  };
}
