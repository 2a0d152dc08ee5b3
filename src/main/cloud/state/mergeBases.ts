import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { readIfThere } from '../../disk.ts';
import { pathInside } from '../../pathInside.ts';
import { writeFileAtomic } from '../../textFile/index.ts';
import { sha256 } from '../crypto/index.ts';
import { BASES } from './syncState.ts';

/** An id comes from a record that anything may have written. */
const baseFile = (stateDir: string, id: string, rel: string): string | null =>
  /[/\\]/.test(id) ? null : pathInside(join(stateDir, BASES), `${id}/${rel.replace(/^\./, '_')}`);

/** Keeps a file as both sides have it now: the next time that both change it, they are merged from here. */
export async function saveBase(stateDir: string, id: string, rel: string, bytes: Uint8Array): Promise<void> {
  const file = baseFile(stateDir, id, rel);
  if (!file) return;
  await mkdir(dirname(file), { recursive: true });
  await writeFileAtomic(file, bytes, { flush: false });
}

/** What was kept of a file, when it is what has the hash. */
export async function readBase(
  stateDir: string,
  id: string,
  rel: string,
  hash: string | undefined,
): Promise<Uint8Array | undefined> {
  const file = baseFile(stateDir, id, rel);
  const bytes = file && (await readIfThere(file).catch(() => null));
  return bytes && sha256(bytes) === hash ? bytes : undefined;
}
