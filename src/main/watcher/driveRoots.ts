import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';

/**
 * At the root of a drive or a share, Node for Windows puts a backslash before the names of what has changed: a path that
 * begins at the root of the program's own drive.
 */
const BACKSLASH = /^\\(?!\\)/;

type Watch = (path: string, options: object, tell: (event: string, name: string | null) => void) => unknown;

/** Has every folder that this thread watches name its changes from that folder on. */
export function mendNamesAtRoots(): void {
  const watchAsIs = fs.watch as Watch;
  const watch: Watch = (path, options, tell) =>
    watchAsIs(path, options, (event, name) => tell(event, name?.replace(BACKSLASH, '') ?? null));
  fs.watch = watch as typeof fs.watch;
  syncBuiltinESMExports();
}
