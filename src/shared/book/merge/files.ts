/** What to do with the files of a folder that this computer and the cloud both keep. Paths stand in ascending order. */
export interface FilePlan {
  download: string[];
  upload: string[];
  deleteLocal: string[];
  deleteRemote: string[];
  /** Changed differently on both sides. */
  conflicts: string[];
  /** The cloud's files by path once the plan is carried out; a conflict keeps the cloud's hash until it is settled. */
  merged: Record<string, string>;
}

/** Content hashes by path. */
export type FileHashes = Readonly<Record<string, string>>;

/** Decides for every path which side's file counts. An edit beats a deletion. */
export function planFiles(base?: FileHashes | null, local?: FileHashes | null, remote?: FileHashes | null): FilePlan {
  const [was, here, there] = [base, local, remote].map((files) => new Map(Object.entries(files ?? {}))) as [
    Map<string, string>,
    Map<string, string>,
    Map<string, string>,
  ];
  const plan: Omit<FilePlan, 'merged'> = { download: [], upload: [], deleteLocal: [], deleteRemote: [], conflicts: [] };
  const merged = new Map<string, string | undefined>();

  for (const path of [...new Set([...was.keys(), ...here.keys(), ...there.keys()])].sort()) {
    const [b, l, r] = [was.get(path), here.get(path), there.get(path)];
    merged.set(path, r ?? l);
    if (l === r) continue;
    if (l === b) {
      if (r === undefined) merged.delete(path);
      plan[r === undefined ? 'deleteLocal' : 'download'].push(path);
    } else if (r === b) {
      merged.set(path, l);
      plan[l === undefined ? 'deleteRemote' : 'upload'].push(path);
    } else {
      plan[l === undefined ? 'download' : r === undefined ? 'upload' : 'conflicts'].push(path);
    }
  }
  const kept = [...merged].filter((entry): entry is [string, string] => entry[1] !== undefined);
  return { ...plan, merged: Object.fromEntries(kept) };
}
