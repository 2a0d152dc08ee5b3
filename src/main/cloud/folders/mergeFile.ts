import { mergeManifest, mergeNotes, mergeSeries, mergeSources } from '../../../shared/book/merge/index.ts';
import { MANIFEST } from '../../../shared/book/record.ts';
import { mergeSpelling } from '../../../shared/book/spelling/index.ts';
import type { BookNotes, SourcesData } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { SERIES_FILE } from '../../../shared/characters/set.ts';
import { recordIn as recordInText } from '../../library/copies/index.ts';
import { SIDE_FILES } from '../../library/paths.ts';
import { decodeText } from '../../textFile/index.ts';

export type Json = Record<string, unknown>;
type Merge = (base: Json | undefined, local: Json, remote: Json, stays?: (file: string) => boolean) => object;

/** How each data file is merged, and the blanks by which it is indented. */
const MERGES = new Map<string, [merge: Merge, indent: 1 | 2]>([
  [MANIFEST, [mergeManifest, 2]],
  [SERIES_FILE, [mergeSeries, 2]],
  [
    SIDE_FILES.sources,
    [
      (base, local, remote) =>
        mergeSources(...([base, local, remote] as unknown as [SourcesData, SourcesData, SourcesData])),
      2,
    ],
  ],
  [
    SIDE_FILES.notes,
    [(base = {}, local, remote) => mergeNotes(...([base, local, remote] as [BookNotes, BookNotes, BookNotes])), 1],
  ],
  [SIDE_FILES.spelling, [mergeSpelling, 1]],
]);

/** Files that are merged when two computers changed them. */
export const MERGED: readonly string[] = [...MERGES.keys()];

/** The record in a file's bytes; undefined when they hold none, as while it is being written. */
export const recordIn = (bytes: Uint8Array | undefined): Json | undefined =>
  bytes && recordInText(decodeText(bytes).text);

/** When a record was changed last, as it says itself; 0 for one that does not. */
export const timeOf = (record: Json | undefined): number => Date.parse(textOf(record?.modified)) || 0;

/** Merges two versions of a data file since the one that both had. A book's record keeps the chapters whose text `stays`. */
export function mergeFile(rel: string, ...versions: Parameters<Merge>): Buffer {
  const [merge, indent] = MERGES.get(rel)!;
  return Buffer.from(JSON.stringify(merge(...versions), null, indent) + (indent === 2 ? '\n' : ''));
}
