import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { same } from '../../../shared/book/json.ts';
import { mergeSources } from '../../../shared/book/merge/index.ts';
import { cleanSources } from '../../../shared/book/references/index.ts';
import type { Source, SourcesData } from '../../../shared/book/types.ts';
import { readIfThere } from '../../disk.ts';
import { STAMP } from '../../textFile/index.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { sayNothingNew } from '../copies/dataCopies.ts';
import {
  addCopy,
  olderThan,
  surplusOf,
  thinOut,
  VERSIONS,
  versionStamp,
  WRITER_COPY_DAYS,
} from '../copies/versionsFolder.ts';
import type { Library } from '../index.ts';
import { _locate, locate } from '../locate.ts';
import { SIDE_FILES } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { undisturbed } from '../trackedWrites.ts';
import { noCopyOf, readSideFile, sideFileForWrite, writeSideFile } from './file.ts';

const FILE = SIDE_FILES.sources;
const COPIES = 20;
const COPY_RE = new RegExp(String.raw`^sources--${STAMP}--replaced(?:-\d+)?\.json$`);

export const readSources = async (dir: string): Promise<SourcesData> => cleanSources(await readSideFile(dir, FILE));

export const getSources = async (library: Library, id: string): Promise<SourcesData> =>
  readSources((await locate(library, id)).dir);

/** Keeps the sources as they are on disk. Gives the copy's path inside the book's folder; empty when there are none. */
async function keepSourcesCopy(dir: string): Promise<string> {
  try {
    const bytes = await readIfThere(join(dir, FILE));
    if (!bytes) return '';
    const name = await addCopy(dir, bytes, (n) => `sources--${versionStamp()}--${['replaced', ...n].join('-')}.json`);
    await thinOut(dir, async () => {
      const copies = (await readdir(join(dir, VERSIONS))).filter((name) => COPY_RE.test(name)).sort();
      const surplus = await surplusOf(dir, copies, COPIES);
      const old = await olderThan(dir, surplus, WRITER_COPY_DAYS);
      return [...old, ...(await sayNothingNew(dir, copies, surplus))];
    });
    return `${VERSIONS}/${name}`;
  } catch (error) {
    throw noCopyOf(FILE, error);
  }
}

type Sources = Pick<SourcesData, 'sources'>;

const byId = ({ sources }: Sources) => new Map(sources.map((source) => [source.id, source]));

/** Whether two records say the same of a source; when it was changed or last cited does not count. */
function sameContent(a: Source, b: Source | undefined): boolean {
  const content = ({ modified, used, ...rest }: Source) => rest;
  return b !== undefined && same(content(a), content(b));
}

/**
 * Saves a book's sources. With `base`, what the window last had of them, sources that another program changed meanwhile
 * are merged. A copy is kept before a source on disk is changed or goes.
 */
export async function _saveSources(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  data: Sources,
  base?: Sources | null,
): Promise<SourcesData> {
  return undisturbed(async () => {
    const { dir } = await _locate(shelf, token, id);
    const file = await sideFileForWrite(dir, FILE, cleanSources);
    const before = base ? cleanSources(base) : file.data;
    const mine = stamped(cleanSources(data), before);
    const saved = base ? cleanSources(mergeSources(before, mine, file.data)) : mine;
    if (same(saved, file.data)) return saved;
    const kept = byId(saved);
    if (!file.data.sources.every((source) => sameContent(source, kept.get(source.id)))) await keepSourcesCopy(dir);
    await writeSideFile(shelf, token, file, saved, 2, '\n');
    return saved;
  });
}

/** Marks the sources that differ from what they were. */
function stamped(data: SourcesData, before: SourcesData): SourcesData {
  const known = byId(before);
  const modified = new Date().toISOString();
  const sources = data.sources.map((source) =>
    sameContent(source, known.get(source.id)) ? source : { ...source, modified },
  );
  return { ...data, sources };
}
