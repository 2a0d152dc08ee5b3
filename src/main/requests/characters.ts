import type { characterRequests, seriesRequests } from '../../shared/channels/characters.ts';
import type { Program } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { reasonOf } from '../disk.ts';
import { folderNameFor } from '../library/index.ts';
import { writeFileAtomic } from '../textFile/index.ts';
import { castBuildingHandlers } from './castBuilding.ts';

const SHEET_TYPES = [
  { name: 'Character sheet, or a zip from an AI', extensions: ['md', 'markdown', 'txt', 'zip'] },
  { name: 'All files', extensions: ['*'] },
];

export function characterHandlers(program: Program): Handlers<keyof typeof characterRequests> {
  const { desktop, library } = program;
  const { characters } = library;
  return {
    ...castBuildingHandlers(program),
    'characters:scope': characters.scopeForBook,
    async 'characters:set'(scope) {
      const set = await characters.getSet(scope);
      characters.writePrompts(scope).catch((error) => console.warn('[characters] prompts', reasonOf(error)));
      return set;
    },
    'characters:members': characters.getMembers,
    'characters:read': characters.readCharacter,
    'characters:write': characters.writeCharacter,
    'characters:create': characters.createCharacter,
    'characters:delete': characters.deleteCharacter,
    'characters:notesRead': characters.readNotes,
    'characters:notesWrite': characters.writeNotes,
    'characters:settings': characters.updateSettings,
    'characters:writing': characters.writingSet,
    async 'characters:importPick'() {
      const choice = { kind: 'open', title: 'Import a character sheet', types: SHEET_TYPES } as const;
      return (await desktop.showDialog(choice))[0] ?? null;
    },
    'characters:importKind': characters.importKind,
    'characters:importRead': (scope, file) => characters.importRead(scope, file),
    'characters:importStop': () => characters.stopReading(),
    'characters:importCommit': (token, choices) => characters.importCommit(token, choices),
    async 'characters:export'(scope, options) {
      const { name, text } = await characters.exportSheet(scope);
      const file = options?.filePath ?? (await chooseExport(`${folderNameFor(name)} Characters.md`));
      if (!file) return null;
      await writeFileAtomic(file, text);
      return { file };
    },
  };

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
