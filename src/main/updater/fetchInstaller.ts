import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, open, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { UpdateProgress } from '../../shared/update/types.ts';
import { move } from '../disk.ts';
import type { Release } from './feed.ts';

/** A server that sends nothing for so long has failed: the writer's prompt waits for it and cannot be closed. */
const SILENCE_MS = 30_000;
/** The window hears of progress no more often. */
const REPORT_MS = 100;

/** A virus scanner reads an installer for some seconds, and lets nobody rename it meanwhile. */
const SCANNED_TRIES = 12;

const DAMAGED = 'the file that arrived is damaged';

/**
 * Downloads the installer of a release into a folder of its own and answers its path. Only a whole file with the right
 * checksum gets a name that can be run. One that is there already is not downloaded again.
 */
export async function fetchInstaller(
  release: Release,
  folder: string,
  onProgress: (progress: UpdateProgress) => void,
  silence = SILENCE_MS,
): Promise<string> {
  const file = join(folder, `Marrowleaf-${release.version}.exe`);
  if (await isWhole(file, release)) return file;
  // Earlier versions, and what broke off. A virus scanner may still be reading one of them.
  await rm(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  await mkdir(folder, { recursive: true });
  const part = `${file}.part`;
  try {
    await download(release, part, onProgress, silence);
    await move(part, file, SCANNED_TRIES);
  } catch (error) {
    await rm(part, { force: true }).catch(() => {});
    throw error;
  }
  return file;
}

async function isWhole(file: string, { size, sha512 }: Release): Promise<boolean> {
  const status = await stat(file).catch(() => undefined);
  if (status?.size !== size) return false;
  const hash = createHash('sha512');
  for await (const part of createReadStream(file)) hash.update(part);
  return hash.digest('hex') === sha512;
}

async function download(
  { url, size, sha512 }: Release,
  target: string,
  onProgress: (progress: UpdateProgress) => void,
  silence: number,
): Promise<void> {
  const stop = new AbortController();
  const giveUp = () => stop.abort(new Error('the server stopped sending'));
  const file = await open(target, 'w');
  let timer = setTimeout(giveUp, silence);
  try {
    const reply = await fetch(url, { signal: stop.signal, redirect: 'error', cache: 'no-store' });
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
    const hash = createHash('sha512');
    let transferred = 0;
    let reported = 0;
    for await (const part of reply.body ?? []) {
      clearTimeout(timer);
      transferred += part.length;
      if (transferred > size) throw new Error(DAMAGED);
      hash.update(part);
      await file.writeFile(part); // goes on where the last one ended, and writes all of it
      timer = setTimeout(giveUp, silence);
      if (performance.now() - reported < REPORT_MS && transferred < size) continue;
      reported = performance.now();
      onProgress({ percent: (transferred / size) * 100, transferred, total: size });
    }
    if (transferred !== size || hash.digest('hex') !== sha512) throw new Error(DAMAGED);
    await file.sync();
  } catch (error) {
    throw stop.signal.aborted ? stop.signal.reason : error;
  } finally {
    clearTimeout(timer);
    await file.close();
  }
}
