import { basename } from 'node:path';
import { normalizeRecord } from '../../../shared/book/record.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { sha1 } from '../../sha1.ts';

/** A book's record from parsed JSON or from one built in memory. */
export const normalizeManifest = (raw: unknown, dir: string, id?: string): Manifest =>
  normalizeRecord(raw, {
    folder: basename(dir),
    now: new Date().toISOString(),
    sha1,
    id,
  });
