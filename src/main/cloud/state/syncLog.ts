import { appendFile, mkdir, stat, writeFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { readWhole } from '../../disk.ts';

/** The log keeps its later half once it has so many bytes. */
const MOST = 262_144;

export interface SyncLog {
  (text: string): void;
  /** Complete when all that was logged so far is written. */
  written(): Promise<unknown>;
}

/** A log of what sync did, for whoever helps the writer. It names no book and no path of the bookshelf. */
export function openLog(dataDir: string, shelf: () => { root: string; archive: string }): SyncLog {
  const file = join(dataDir, 'cloud-sync.log');
  let last: Promise<unknown> = Promise.resolve();
  const append = async (line: string) => {
    await mkdir(dataDir, { recursive: true });
    const size = await stat(file).then(
      (status) => status.size,
      () => 0,
    );
    if (size > MOST) {
      const text = await readWhole(file, 'utf8');
      const later = text.slice(text.length >> 1);
      await writeFile(file, later.slice(later.indexOf('\n') + 1));
    }
    await appendFile(file, line);
  };
  const log = (text: string) => {
    const line = `${new Date().toISOString()} ${logSafe(text, shelf())}\n`;
    last = last.then(() => append(line)).catch(() => {}); // a sync never fails because of its log
  };
  return Object.assign(log, { written: () => last });
}

/** A text without titles and paths of the bookshelf. */
export function logSafe(text: string, { root, archive }: { root: string; archive: string }): string {
  let safe = text;
  for (const [path, name] of [
    [archive, '<archive>'],
    [root, '<library>'],
  ] as const)
    if (root)
      for (const form of [path, path.replaceAll(sep, '/'), path.replaceAll(sep, '\\\\')])
        safe = safe.replaceAll(form, name);
  return safe
    .replaceAll(/(<library>|<archive>)[/\\][^"'\n]*/g, '$1/…')
    .replaceAll(/"[^"\n]*"/g, '"…"')
    .replaceAll(/“[^”\n]*”/g, '“…”');
}
