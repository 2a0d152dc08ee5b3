import type { Channel, ChannelArgs } from '../../shared/channels/index.ts';
import { wasHandedOut } from '../../shell/index.ts';
import { LibraryError } from '../libraryError.ts';
import { runFolder, samePath } from '../settings/paths.ts';
import type { Program } from './program.ts';

/** The files and folders that a page may name in its requests. Those inside a book are resolved by the library. */
const PATHS: { [C in Channel]?: (...args: ChannelArgs<C>) => (string | undefined)[] } = {
  'book:setCover': (_id, file) => [file],
  'bookshelf:inspect': (folder) => [folder],
  'bookshelf:switch': (folder) => [folder],
  'characters:aiImportRead': (_scope, { file }) => [file],
  'characters:aiSaveUpload': (_scope, { filePath }) => [filePath],
  'characters:export': (_scope, options) => [options?.filePath],
  'characters:importKind': (file) => [file],
  'characters:importRead': (_scope, file) => [file],
  'export:run': (_id, _format, { filePath }) => [filePath],
  'import:analyze': (file) => [file],
  'import:readPdf': (file) => [file],
  'pdfconvert:pages': (file) => [file],
  'pdfconvert:reveal': (file) => [file],
  'pdfconvert:start': (file) => [file],
  'settings:chooseFolder': (at) => [at],
  'settings:copyLibrary': (from, to) => [from, to],
};

/**
 * Refuses a path that the page did not get from here. Only the writer's choice in a dialog, or what they drop on the page,
 * opens a way to a file: a script that has taken over the page could read and replace any other. Automated runs have no
 * dialogs, and may name what they like.
 */
export function checkPaths(
  { settings, stores }: Pick<Program, 'settings' | 'stores'>,
  channel: Channel,
  args: unknown[],
) {
  if (runFolder()) return;
  const named = (PATHS[channel] as ((...args: unknown[]) => unknown[]) | undefined)?.(...args) ?? [];
  const shelves = [settings.libraryPath, ...stores.recent];
  const isKnown = (path: string) => wasHandedOut(path) || shelves.some((shelf) => samePath(shelf, path));
  if (named.every((path) => !path || isKnown(String(path)))) return;
  throw new LibraryError('NOT_CHOSEN', 'Choose the file or folder again, in the dialog that asks for it.');
}
