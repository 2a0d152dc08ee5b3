import { parentPort, workerData } from 'node:worker_threads';
import { watch } from 'chokidar';
import { mendNamesAtRoots } from './driveRoots.ts';
import type { FolderNews } from './folderWatch.ts';
import { isIgnored } from './watched.ts';

// Watches the folder it is given, and tells what happens in it.
const root: string = workerData;
const tell = (...news: FolderNews) => parentPort!.postMessage(news);
const tellError = (error: unknown) => tell('error', error instanceof Error ? error.message : String(error));

if (process.platform === 'win32') mendNamesAtRoots();
process.on('uncaughtException', tellError); // What goes wrong with one file does not end the watch.
// Without a `depth`, Windows watches the bookshelf as a whole. It lets nobody rename a book with a folder that is watched.
watch(root, {
  ignored: (path, status) => isIgnored(root, path, status?.isDirectory()),
  ignoreInitial: true,
  atomic: true,
  awaitWriteFinish: { stabilityThreshold: 250, pollInterval: 50 },
})
  .on('all', (event, path) => tell(event, path))
  .on('ready', () => tell('ready', root))
  .on('error', tellError);
