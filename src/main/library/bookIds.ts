import { stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { MANIFEST, newId } from '../../shared/book/record.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { exists } from '../disk.ts';
import type { Bookshelf } from './bookshelf.ts';
import type { FoundFolder, InTurn } from './folders.ts';
import { folderNameFor, isSameName } from './names.ts';
import type { QueueToken } from './queue.ts';
import { readManifest, writeManifest } from './record/manifest.ts';
import { undisturbed } from './trackedWrites.ts';

/** Gives each folder that holds the id of another one, such as a copy made by hand, an id of its own. */
export async function withOwnIds(shelf: Bookshelf, found: FoundFolder[], inTurn: InTurn): Promise<FoundFolder[]> {
  const settled = new Map<FoundFolder, FoundFolder>();
  const byId = Map.groupBy(found, ({ m }) => m?.id);
  for (const [id, group] of byId) {
    if (id === undefined || group.length === 1) continue;
    await inTurn(async (token) => {
      // A book that was moved while the scan came by has been seen at both places.
      const here = await filterHere(group);
      const keeper = await keeperOf(here, shelf.index.get(id)?.dir);
      for (const folder of here) settled.set(folder, folder === keeper ? folder : await separated(token, folder, id));
    });
  }
  const isShared = ({ m }: FoundFolder) => m !== undefined && byId.get(m.id)!.length > 1;
  return found.flatMap((folder) => (isShared(folder) ? (settled.get(folder) ?? []) : folder));

  async function separated(token: QueueToken, { dir, location }: FoundFolder, id: string): Promise<FoundFolder> {
    try {
      return { dir, location, m: await _giveNewId(shelf, token, dir, id) };
    } catch (error) {
      return { dir, location, error };
    }
  }
}

async function filterHere(group: FoundFolder[]): Promise<FoundFolder[]> {
  const here = await Promise.all(group.map(({ dir }) => exists(join(dir, MANIFEST))));
  return group.filter((_, place) => here[place]);
}

/**
 * Which of several folders with one id keeps it: the one that had it at the last scan, so that an open book never turns
 * into its copy; else the only one named after its title; else the one created first.
 */
async function keeperOf(group: FoundFolder[], previousDir?: string): Promise<FoundFolder | undefined> {
  const previous = previousDir && group.find(({ dir }) => resolve(dir) === resolve(previousDir));
  if (previous) return previous;
  const named = group.filter(({ dir, m }) => isSameName(basename(dir), folderNameFor(m?.title)));
  if (named.length === 1) return named[0];
  const births = await Promise.all(group.map(({ dir }) => birthOf(dir)));
  return group[births.indexOf(Math.min(...births))];
}

/** When a folder was created; the latest time of all where the file system does not know. */
const birthOf = (dir: string): Promise<number> =>
  stat(dir).then(
    ({ birthtimeMs }) => birthtimeMs || Number.MAX_VALUE,
    () => Number.MAX_VALUE,
  );

/**
 * Gives a copied book an id of its own. With the id that it shares, a folder that another scan has seen to meanwhile
 * stays as it is.
 */
const _giveNewId = (shelf: Bookshelf, _token: QueueToken, dir: string, shared?: string): Promise<Manifest> =>
  undisturbed(async () => {
    const m = await readManifest(dir);
    if (shared !== undefined && m.id !== shared) return m;
    m.id = newId();
    // A series lists its own books; the copy joins when the writer asks for it.
    delete m.seriesId;
    await writeManifest(shelf, dir, m, { touch: false, isRepair: true });
    return m;
  });
