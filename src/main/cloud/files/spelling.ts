import { basename, dirname, join } from 'node:path';
import { areOneFile } from '../../disk.ts';

/** Whether a folder's disk takes "Map.png" and "map.png" for one file, by something that lies in it. */
export async function ignoresCase(path: string): Promise<boolean> {
  const name = basename(path);
  const other = name === name.toUpperCase() ? name.toLowerCase() : name.toUpperCase();
  return name !== other && areOneFile(path, join(dirname(path), other));
}

export interface Spelling {
  /** Files here that got another spelling elsewhere. */
  renames: [from: string, to: string][];
  /** Files of which this disk can hold only another one. They stay in the record. */
  leftOut: Set<string>;
}

/**
 * How the files of a record go with those on a disk that ignores letter case. Of several that differ in nothing else it
 * holds the one that it has, or had last.
 */
export function settleSpelling(base: Iterable<string>, here: Iterable<string>, there: Iterable<string>): Spelling {
  const had = new Set(base);
  const own = new Map([...here].map((rel) => [rel.toLowerCase(), rel]));
  const settled: Spelling = { renames: [], leftOut: new Set() };
  for (const [key, names] of Map.groupBy(there, (rel) => rel.toLowerCase())) {
    const mine = own.get(key);
    const held = names.find((name) => name === mine) ?? names.find((name) => had.has(name)) ?? names.sort()[0]!;
    for (const name of names) if (name !== held) settled.leftOut.add(name);
    // What it was called when both sides agreed has been renamed here.
    if (mine !== undefined && mine !== held && !had.has(held)) settled.renames.push([mine, held]);
  }
  return settled;
}
