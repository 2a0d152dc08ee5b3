import { join } from 'node:path';
import { normalizeMd } from '../../shared/book/markdown/index.ts';
import { retitleEntry } from '../../shared/characters/edit.ts';
import { slugFor } from '../../shared/characters/entry.ts';
import { parsePortrait } from '../../shared/characters/portraits.ts';
import { exists, move, reasonOf } from '../disk.ts';
import { codeOf } from '../libraryError.ts';
import { readTextFile } from '../textFile/index.ts';
import { listedNames } from './casts.ts';
import { characterIds, charactersDir, entryFile } from './core/entryFiles.ts';
import { guardedWrite } from './core/guardedWrite.ts';
import type { Turn } from './core/reach.ts';
import { changeSeries, doScopeForBook, type ResolvedSet, resolve } from './core/scopes.ts';
import { locateSeries } from './core/seriesFiles.ts';

/** Lets the cast that a book uses follow the book's new title: headings, the series' list, portraits. */
export async function doBookRenamed(turn: Turn, bookId: string, oldTitle: string, newTitle: string): Promise<void> {
  const scope = await doScopeForBook(turn, bookId);
  if (scope.kind === 'series') {
    const { dir, series } = await locateSeries(turn.shelf, scope.id);
    if (series.books.some(({ id, title }) => id === bookId && title !== newTitle))
      await changeSeries(turn, dir, (record) => {
        record.books = record.books.map((book) => (book.id === bookId ? { ...book, title: newTitle } : book));
      });
  }
  const set = await resolve(turn, scope);
  for (const id of await characterIds(set.dir))
    await retitle(turn, set, id, oldTitle, newTitle).catch((error) =>
      console.error('[characters] could not update', id, reasonOf(error)),
    );
  await renamePortraits(charactersDir(set.dir), await listedNames(set.dir), slugFor(oldTitle), slugFor(newTitle));
}

const TRIES = 3;

/** An entry that another program changes at the same moment is read again. */
async function retitle(turn: Turn, set: ResolvedSet, id: string, oldTitle: string, newTitle: string): Promise<void> {
  const file = entryFile(set.dir, id);
  for (let attempt = 1; ; attempt++) {
    const { text } = await readTextFile(file, set.decode);
    const changed = retitleEntry(text, oldTitle, newTitle);
    if (changed === undefined) return;
    try {
      return await guardedWrite(turn, file, normalizeMd(changed), {
        base: text,
        decode: set.decode,
        what: `${id}'s entry`,
      });
    } catch (error) {
      if (codeOf(error) !== 'CHANGED_ON_DISK' || attempt === TRIES) throw error;
    }
  }
}

async function renamePortraits(dir: string, names: string[], oldSlug: string, newSlug: string): Promise<void> {
  if (oldSlug === newSlug) return;
  for (const name of names) {
    const portrait = parsePortrait(name);
    if (portrait?.book !== oldSlug) continue;
    const target = join(dir, `${portrait.id}--${newSlug}${name.slice(name.lastIndexOf('.'))}`);
    try {
      if (await exists(target)) throw new Error('a picture with the new name is there already');
      await move(join(dir, name), target);
    } catch (error) {
      console.error('[characters] could not rename', name, reasonOf(error));
    }
  }
}
