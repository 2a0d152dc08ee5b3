import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { Library } from '../../../src/main/library/index.ts';
import { LibraryWatcher } from '../../../src/main/watcher/index.ts';
import { putFiles } from './shelf.ts';

/** Takes out the drive of a watched bookshelf and connects it again. The folder given as the argument has room for it. */
const drive = join(process.argv[2]!, 'drive');
const root = join(drive, 'Books');
const connect = async () => {
  execFileSync('mount', ['-t', 'tmpfs', 'tmpfs', drive]);
  const body = [{ id: 'c1', title: 'One', file: 'chapters/one.md' }];
  await putFiles(root, { 'Tide/book.json': { id: 'b1', title: 'Tide', body }, 'Tide/chapters/one.md': 'The sea.' });
};

await mkdir(drive);
await connect();
const library = new Library({ getRoot: () => root });
await library.listBooks();
const heard = new EventEmitter();
const watcher = new LibraryWatcher(library, (event, payload) => heard.emit(event, payload));
await watcher.start();
await once(heard, 'library:changed');

const first = watcher.watcher;
const gone = once(heard, 'library:changed');
execFileSync('umount', [drive]);
await gone;
await assert.rejects(library.listBooks(), { code: 'SHELF_MISSING' });

await connect();
while (!watcher.watcher || watcher.watcher === first) await once(heard, 'library:changed');
await watcher.watcher.ready;
const change = once(heard, 'book:changed');
await putFiles(root, { 'Tide/chapters/one.md': 'The tide.' });
console.log((await change)[0].md);
await watcher.stop();
