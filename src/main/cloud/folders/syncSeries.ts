import { join } from 'node:path';
import { SERIES_FILE } from '../../../shared/characters/set.ts';
import { inside } from '../../characters/core/reach.ts';
import { seriesRoot } from '../../characters/core/seriesFiles.ts';
import { doDeleteSeries } from '../../characters/series/records.ts';
import { exists, isThere } from '../../disk.ts';
import { writeFileTracked } from '../../library/trackedWrites.ts';
import type { Engine } from '../engine.ts';
import { scanFolder } from '../files/scan.ts';
import { getBlob } from '../library/blobs.ts';
import { filesOf, isTombstone, type ListedRecord } from '../library/records.ts';
import { followDeletion, syncAbsent } from './deletions.ts';
import { downloadSeries } from './download.ts';
import { tellSeriesChanges } from './events.ts';
import { type Outcome, type PassKind, syncFiles } from './syncFiles.ts';
import { type SeriesHere, seriesTarget } from './target.ts';
import { uploadAll } from './uploadAll.ts';

/** Decides what a series needs, as for a book. */
export async function syncSeries(
  engine: Engine,
  seriesId: string,
  here: SeriesHere | undefined,
  record: ListedRecord | undefined,
  kind: PassKind,
): Promise<Outcome> {
  if (here) return syncHere(engine, here, record, kind);
  const absent = { key: seriesId, owner: 'seriesId', kind: 's', known: engine.state.series } as const;
  return syncAbsent(engine, absent, record, kind, async (arriving) => {
    const folder = engine.state.series.get(seriesId)?.folder;
    const dir = folder && join(seriesRoot(engine.deps.library), folder);
    if (!dir || !(await exists(dir))) return downloadSeries(engine, seriesId, arriving);
    await restoreLead(engine, dir, arriving);
    engine.log(`series ${seriesId}: its folder is here but it was not listed; no second copy`);
    return 'deferred';
  });
}

/** Gives a series' folder its record back, which another program has deleted. The next pass compares the rest. */
async function restoreLead(engine: Engine, dir: string, record: ListedRecord): Promise<void> {
  const lead = filesOf(record).get(SERIES_FILE);
  const file = join(dir, SERIES_FILE);
  if (!lead || (await exists(file))) return;
  const bytes = await getBlob(engine, lead.h, 'c');
  const { library } = engine.deps;
  await library.serial(async () => {
    if (!(await isThere(file))) await writeFileTracked(library, file, bytes, { read: null });
  });
}

async function syncHere(
  engine: Engine,
  here: SeriesHere,
  record: ListedRecord | undefined,
  kind: PassKind,
): Promise<Outcome> {
  const { library, send } = engine.deps;
  const { id } = here.series;
  const { series } = engine.state;
  const target = seriesTarget(engine, here);
  if (record && isTombstone(record)) {
    const outcome = await followDeletion(engine, target, record, (token) =>
      doDeleteSeries(inside(library, token), id, { fromSync: true }),
    );
    if (!series.has(id)) {
      tellSeriesChanges(engine.deps, id, []);
      send('library:changed', {});
    }
    return outcome;
  }
  if (!record) {
    if (kind.exit && series.has(id)) return 'deferred';
    const scan = await scanFolder(engine.scanner, target, { read: false });
    return scan ? uploadAll(engine, target, scan) : 'deferred';
  }
  const before = series.get(id);
  if (kind.exit && before && before.recordVersion !== record.version) return 'deferred';
  try {
    return await syncFiles(engine, target, record, kind);
  } finally {
    await followName(engine, id, before?.name); // also when a file could not be read
  }
}

/** Lets the folder follow a name that came from another computer. Until it could, the old name is what is known. */
async function followName({ state, deps }: Engine, id: string, before: string | undefined): Promise<void> {
  const now = state.series.get(id);
  if (!before || !now?.name || now.name === before) return;
  state.series.set(id, { ...now, name: before });
  const folder = await deps.library.characters.followSeriesName(id);
  state.series.set(id, { ...now, folder });
}
