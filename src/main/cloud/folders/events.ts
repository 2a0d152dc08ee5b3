import { join } from 'node:path';
import { MANIFEST } from '../../../shared/book/record.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import { isSetFile } from '../../../shared/characters/set.ts';
import { decodeOptions } from '../../library/index.ts';
import { readManifest } from '../../library/record/manifest.ts';
import { readTextFile } from '../../textFile/index.ts';
import { REPORTED_FILES } from '../../watcher/watched.ts';
import type { CloudSyncDeps } from '../deps.ts';

type Teller = Pick<CloudSyncDeps, 'send'>;

/** Tells the window what sync changed in a book's folder, as the watcher does of other programs. */
export function tellBookChanges({ send }: Teller, bookId: string, dir: string, changed: string[]): void {
  if (!changed.length) return;
  send('library:changed', {});
  for (const rel of changed) {
    const type = rel === MANIFEST ? 'manifest' : REPORTED_FILES.get(rel);
    if (type) send('book:changed', { bookId, type });
    else if (rel.startsWith('images/')) send('book:changed', { bookId, type: 'picture', file: rel });
  }
  const files = changed.filter(isSetFile);
  if (files.length) send('characters:changed', { scope: { kind: 'book', id: bookId }, files });
  void tellChapters({ send }, bookId, dir, new Set(changed)).catch(() => {});
}

async function tellChapters({ send }: Teller, bookId: string, dir: string, changed: Set<string>): Promise<void> {
  const m = await readManifest(dir);
  for (const { chapter } of allChapters(m)) {
    if (!changed.has(chapter.file)) continue;
    const disk = await readTextFile(join(dir, chapter.file), decodeOptions(m)).catch(() => null);
    if (disk) send('book:changed', { bookId, type: 'chapter', chapterId: chapter.id, md: disk.text });
  }
}

export const tellSeriesChanges = ({ send }: Teller, id: string, files: string[]): void =>
  send('characters:changed', { scope: { kind: 'series', id }, files });
