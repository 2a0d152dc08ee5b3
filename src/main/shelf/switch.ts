import { mkdir } from 'node:fs/promises';
import { isAbsolute, resolve } from 'node:path';
import { APP_NAME } from '../../shared/brand.ts';
import type { SwitchedShelf } from '../../shared/settings/types.ts';
import { beginShelf } from '../agentGuide.ts';
import type { Program } from '../app/program.ts';
import { namesIn } from '../disk.ts';
import { LibraryError, messageOf } from '../libraryError.ts';
import { publicSettings } from '../settings/bundle.ts';
import { configDirFor } from '../settings/paths.ts';
import { inspectShelf, shelfRefusal } from './inspect.ts';
import { leaveShelf, startShelf } from './lifecycle.ts';

/** Opens another bookshelf. When that fails, the open one goes on as if nothing had been asked. */
export async function switchBookshelf(program: Program, folder: string): Promise<SwitchedShelf> {
  if (!folder || !isAbsolute(folder)) throw new LibraryError('BAD_PATH', 'Choose a folder with its full path.');
  const target = resolve(folder);
  const open = program.settings.libraryPath;
  const found = await inspectShelf(target, open);
  if (found.current) return publicSettings(program);
  const refusal = shelfRefusal(found);
  if (refusal) throw refusal;
  try {
    if (!(await namesIn(target)).length) await beginShelf(target);
    await mkdir(configDirFor(target), { recursive: true });
  } catch (error) {
    throw new LibraryError(
      'NOT_SAVED',
      `${APP_NAME} cannot use that folder (${messageOf(error)}). Choose a folder you can write to.`,
    );
  }

  const { stores, library } = program;
  let created: boolean;
  try {
    await leaveShelf(program);
    const saved = await stores.saveSettings(program.settings).catch((error) => ({ error: messageOf(error) }));
    if (saved.error) console.error('[bookshelf] settings of the bookshelf left not saved:', saved.error);
    // In the library's queue, so that no change of a book begins in one bookshelf and ends in the other.
    created = await library.serial(async () => {
      const loaded = await stores.loadBookshelf(target, program.settings);
      program.settings = loaded.settings;
      program.warning = loaded.warning;
      library.index = new Map();
      return loaded.created;
    });
  } catch (error) {
    await startShelf(program);
    throw error;
  }
  await startShelf(program);
  return { ...publicSettings(program), created };
}
