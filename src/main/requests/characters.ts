import { basename, join } from 'node:path';
import type { ProviderId } from '../../shared/ai/types.ts';
import { characterRequests, type seriesRequests } from '../../shared/channels/characters.ts';
import { timeoutMs } from '../ai/timeout.ts';
import { type Program, send } from '../app/program.ts';
import { type Handlers, noneBuilt } from '../app/requests.ts';
import { pathOnShelf } from '../characters/promptFiles.ts';
import { CharacterRuns } from '../characters/run/index.ts';
import { reasonOf } from '../disk.ts';
import { folderNameFor } from '../library/index.ts';
import { LibraryError, messageOf } from '../libraryError.ts';
import { characterRunsDir, downloadsDir } from '../settings/paths.ts';
import { writeFileAtomic } from '../textFile/index.ts';

/** One request of a run, which may send a long chapter, in milliseconds. */
const LEAST_FOR_A_RUN = 240_000;

const REPLY_TYPES = [
  { name: 'Zip, Markdown or text', extensions: ['zip', 'md', 'markdown', 'txt'] },
  { name: 'All files', extensions: ['*'] },
];
const SHEET_TYPES = [
  { name: 'Character sheet, or a zip from an AI', extensions: ['md', 'markdown', 'txt', 'zip'] },
  { name: 'All files', extensions: ['*'] },
];

export function characterHandlers(program: Program): Handlers<keyof typeof characterRequests> {
  const { desktop, library } = program;
  const { characters } = library;
  const runs = new CharacterRuns({
    library,
    aiWork: program.aiWork,
    folder: () => characterRunsDir(program.settings.libraryPath),
    send: (progress) => send(program, 'characters:run', progress),
  });
  return {
    ...noneBuilt(characterRequests, 'Building a cast with AI'),
    'characters:scope': characters.scopeForBook,
    async 'characters:set'(scope) {
      const set = await characters.getSet(scope);
      characters.writePrompts(scope).catch((error) => console.warn('[characters] prompts', reasonOf(error)));
      return set;
    },
    'characters:read': characters.readCharacter,
    'characters:write': characters.writeCharacter,
    'characters:create': characters.createCharacter,
    'characters:delete': characters.deleteCharacter,
    'characters:notesRead': characters.readNotes,
    'characters:notesWrite': characters.writeNotes,
    'characters:settings': characters.updateSettings,
    'characters:writing': characters.writingSet,
    'characters:portraitRemove': characters.removePortrait,
    async 'characters:importPick'() {
      const choice = { kind: 'open', title: 'Import a character sheet', types: SHEET_TYPES } as const;
      return (await desktop.showDialog(choice))[0] ?? null;
    },
    'characters:importKind': characters.importKind,
    'characters:importRead': (scope, file) => characters.importRead(scope, file),
    'characters:importCommit': (token, choices) => characters.importCommit(token, choices),
    async 'characters:export'(scope, options) {
      const { name, text } = await characters.exportSheet(scope);
      const file = options?.filePath ?? (await chooseExport(`${folderNameFor(name)} Characters.md`));
      if (!file) return null;
      await writeFileAtomic(file, text);
      return { file };
    },

    async 'characters:prompts'(scope) {
      const dir = await characters.writePrompts(scope);
      return { dir, root: library.root(), rel: pathOnShelf(library, dir) };
    },
    async 'characters:openPrompts'(scope) {
      const dir = await characters.writePrompts(scope);
      await desktop.openPath(dir).catch((error) => {
        throw new LibraryError('OPEN', messageOf(error));
      });
    },
    'characters:aiChapters': characters.aiChapters,
    async 'characters:aiSaveUpload'(scope, { filePath, ...request }) {
      let made = await characters.aiUpload(scope, { ...request, ...(filePath && { upload: basename(filePath) }) });
      const file = filePath ?? (await chooseUpload(made.upload));
      if (!file) return null;
      // The prompt names the file that the writer will attach.
      if (basename(file) !== made.upload)
        made = await characters.aiUpload(scope, { ...request, upload: basename(file) });
      const { text, ...upload } = made;
      await writeFileAtomic(file, text);
      return { file, ...upload };
    },
    async 'characters:aiImportPick'() {
      const choice = { kind: 'open', title: 'Import what the AI made', types: REPLY_TYPES } as const;
      return (await desktop.showDialog(choice))[0] ?? null;
    },
    'characters:aiImportRead': (scope, { file, text }) =>
      characters.aiImportRead(scope, { ...(file && { file }), ...(text && { text }) }),
    'characters:aiImportCommit': (token, choices) => characters.aiImportCommit(token, choices),

    'characters:runEstimate': (scope, options) => runs.estimate(scope, options),
    'characters:runStart'(scope, { provider, model, bookIds }) {
      const saved = program.settings.providers[provider as ProviderId];
      return runs.start(scope, {
        provider,
        apiKey: saved?.apiKey ?? '',
        model: model || saved?.model || '',
        bookIds,
        timeoutMs: Math.max(LEAST_FOR_A_RUN, timeoutMs(program.settings)),
      });
    },
    'characters:runStop': () => runs.stop(),
    'characters:runDiscard': (scope) => runs.discard(scope),
    'characters:runPlan': (scope) => runs.plan(scope),
  };

  async function chooseUpload(name: string): Promise<string | undefined> {
    const types = [{ name: 'Text', extensions: ['txt'] }];
    const title = 'Save the file for the AI';
    return (await desktop.showDialog({ kind: 'save', title, at: join(downloadsDir(), name), types }))[0];
  }

  async function chooseExport(name: string): Promise<string | undefined> {
    const types = [{ name: 'Markdown', extensions: ['md'] }];
    return (await desktop.showDialog({ kind: 'save', title: 'Export characters', at: name, types }))[0];
  }
}

export function seriesHandlers(program: Program): Handlers<keyof typeof seriesRequests> {
  const { characters } = program.library;
  return {
    'series:list': characters.listSeries,
    'series:suggested': characters.suggestedSeries,
    'series:create': characters.createSeries,
    'series:rename': characters.renameSeries,
    async 'series:delete'(id) {
      await characters.deleteSeries(id);
      void program.cloud?.noteSeriesDeleted(id)?.catch(() => {});
    },
    'series:order': characters.setBookOrder,
    'series:addBook': characters.addBookToSeries,
    'series:removeBook': characters.removeBookFromSeries,
    'series:setNumber': characters.setBookNumber,
    'series:share': characters.share,
    'series:numbering': characters.setNumbering,
    'series:page': characters.setSeriesPage,
    'series:mergePreview': characters.mergePreview,
    'series:merge': characters.mergeBook,
  };
}
