import { resolve } from 'node:path';

const paths = new Set<string>();

/** Notes paths that a page may name from now on: the user has chosen them, or the program has made them for it. */
export function handOut(...given: readonly string[]): void {
  for (const path of given) paths.add(resolve(path));
}

export const wasHandedOut = (path: string): boolean => paths.has(resolve(path));

/** The server in a path such as `\\server\share`, and nothing in a path of this computer. */
const serverOf = (path: string): string | undefined =>
  /^[\\/]{2}(?:[?.][\\/]UNC[\\/])?([^\\/]+)/i.exec(path)?.[1]?.toLowerCase();

/**
 * Whether a path that a file names may be looked at. Windows offers the user's login to each server that it looks for a file
 * on, so it must be that of `home`, or one on which the user has chosen something in this run.
 */
export function isOnKnownServer(path: string, home: string): boolean {
  const server = serverOf(path);
  return !server || [home, ...paths].some((known) => serverOf(known) === server);
}
