import { basename } from 'node:path';
import { fitsOnPage } from '../../shared/book/markdown/pageLimit.ts';
import { chapterRefs, countRefs } from '../../shared/book/markdown/readerNotes.ts';
import { isRecord } from '../../shared/book/values.ts';
import type { bookRequests } from '../../shared/channels/books.ts';
import type { ChapterSaveOptions, ChapterText } from '../../shared/library/types.ts';
import type { OtherSources } from '../../shared/references/types.ts';
import type { Program } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { spellDictionary } from '../dictionaries.ts';
import type { Library } from '../library/index.ts';
import { codeOf, LibraryError } from '../libraryError.ts';
import { cslFor } from '../references/styles.ts';
import { sha1 } from '../sha1.ts';
import { bookOpener, updateDetails } from './bookDetails.ts';

/** Only what a save may be told, whatever the window sent. */
const saveOptions = (options: unknown): ChapterSaveOptions => {
  const { base, overwrite } = Object(options);
  return {
    ...(typeof base === 'string' && { base }),
    ...(overwrite !== undefined && { overwrite: Boolean(overwrite) }),
  };
};

const tooLong = ({ file }: ChapterText) =>
  new LibraryError(
    'TOO_LONG',
    `“${basename(file)}” is too long to be shown. Divide it into several files with another program.`,
  );

/** The other books that have sources, to take some over; those in the archive come last. */
async function otherSources(library: Library, id: string): Promise<OtherSources[]> {
  const { active, archived } = await library.listBooks();
  const others = [...active, ...archived].filter((book) => !book.broken && book.id !== id);
  const found = await Promise.all(
    others.map(async ({ id: bookId, title, location }) => {
      const { sources } = await library.getSources(bookId).catch(() => ({ sources: [] }));
      return { bookId, title, archived: location === 'archive', sources };
    }),
  );
  return found.filter(({ sources }) => sources.length > 0);
}

/** The bookshelf's list, books, chapters and what lies beside them. */
export function bookHandlers(program: Program): Handlers<keyof typeof bookRequests> {
  const { library, desktop } = program;
  return {
    async 'library:list'() {
      await program.firstLook;
      return library.listBooks();
    },
    'library:nameStatus': (title, exceptId) => library.nameStatus(title, exceptId),
    async 'library:openFolder'(id) {
      await desktop.openFolder(id ? (await library.locate(id)).dir : library.root());
      return true;
    },

    'book:create': ({ title, subtitle, author }) => library.createBook({ title, subtitle, author }),
    'book:get': (id) => library.getBook(id),
    'book:open': bookOpener(program),
    'book:overwritten': (id, opens) => library.overwrittenData(id, opens === true),
    'book:overwrittenTexts': (id, opens) => library.overwrittenTexts(id, opens === true),
    'book:rename': (id, title) => library.renameBook(id, title),
    'book:clone': (id, title) => library.cloneBook(id, title),
    'book:archive': (id) => library.archiveBook(id),
    'book:restore': (id, title) => library.restoreBook(id, title),
    async 'book:delete'(id) {
      try {
        await library.deleteBook(id);
      } catch (error) {
        if (codeOf(error) === 'CANCELED') return false;
        throw error;
      }
      program.cloud?.noteDeleted(id).catch(() => {});
      return true;
    },
    'book:pin': (id, on) => library.setPinned(id, Boolean(on)),
    'book:updateMeta': (id, patch, options) => updateDetails(library, id, patch, options),
    'book:structure': (id, change) => library.structureOp(id, change),
    async 'book:allText'(id, known = {}) {
      const book = await library.loadAllChapters(id);
      const versions = Object.fromEntries(Object.entries(book.texts).map(([chapter, text]) => [chapter, sha1(text)]));
      const texts = Object.entries(book.texts).filter(([chapter]) => known?.[chapter] !== versions[chapter]);
      return { ...book, texts: Object.fromEntries(texts), versions };
    },
    async 'chapter:read'(id, chapterId) {
      const chapter = await library.readChapter(id, chapterId);
      if (!fitsOnPage(chapter.md)) throw tooLong(chapter);
      library.setLastChapter(id, chapterId).catch(() => {});
      return chapter;
    },
    'chapter:write': (id, chapterId, md, options) => library.writeChapter(id, chapterId, md, saveOptions(options)),
    'chapter:keepVersion': (id, chapterId, text, reason, about) =>
      library.keepEditorText(id, chapterId, text ?? '', reason ?? '', about),
    async 'keptEdits:list'(id) {
      await program.firstLook;
      return library.keptEdits(id);
    },
    'keptEdits:forget': (id, path) => library.forgetKeptEdits(id, path),

    'book:notes:get': (id) => library.getNotes(id),
    'book:notes:set': (id, chapterId, notes, base) => library.saveNotes(id, chapterId, notes, base),
    'book:recordAiCheck': (id, chapterId, check) => library.recordAiCheck(id, chapterId, check),
    'book:saveAiHighlights': (id, chapterId, date, passages) => library.saveAiHighlights(id, chapterId, date, passages),
    'book:editorRuns:get': (id) => library.readEditorRuns(id),
    'book:editorRuns:set': (id, chapterId, run) => library.saveEditorRun(id, chapterId, run),

    'spell:dictionary': (variant) => spellDictionary(variant),
    'spell:get': (id) => library.getSpelling(id),
    'spell:update': (id, change) => library.updateSpelling(id, change),

    'book:sources:get': (id) => library.getSources(id),
    'book:sources:set': (id, data, base) => library.saveSources(id, data, isRecord(base) ? base : null),
    'book:sources:others': (id) => otherSources(library, id),

    'book:setCover': (id, file) => library.chooseCover(id, file),
    'book:removeCover': (id) => library.removeCover(id),
    async 'book:addImage'(id, picture, name) {
      const data = picture instanceof Uint8Array ? picture : await library.readImage(picture.bookId, picture.src);
      return library.addImage(id, data, name ?? '');
    },
    'book:imageInfo': (id, src) => library.imageInfo(id, src),
    'book:pictures': (id) => library.bookPictures(id),

    'book:sceneBreaks:scan': (id) => library.scanSceneBreaks(id),
    'book:sceneBreaks:convert': (id, direction) => library.convertSceneBreaks(id, direction),
    'book:dates:scan': (id) => library.scanDateEntries(id),
    'book:dates:convert': (id, options) => library.convertDateEntries(id, options ?? {}),
    'book:dates:prompt': (id, on) => library.setDatePrompt(id, Boolean(on)),

    async 'book:references:count'(id) {
      const { texts } = await library.loadAllChapters(id);
      const counts = Object.values(texts).map(countRefs);
      return {
        notes: counts.reduce((sum, { notes }) => sum + notes, 0),
        citations: counts.reduce((sum, { citations, noteCitations }) => sum + citations + noteCitations, 0),
      };
    },
    'references:style': (format, language) => cslFor(format, language),
    async 'book:references:citations'(id) {
      const { texts } = await library.loadAllChapters(id);
      return Object.fromEntries(Object.entries(texts).map(([chapterId, md]) => [chapterId, chapterRefs(md)]));
    },
  };
}
