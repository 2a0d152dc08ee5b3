import { closeSync } from 'node:fs';
import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Library } from '../../../src/main/library/index.ts';
import { putFiles } from './shelf.ts';

// Works beside a book whose chapters are on the drive that is the argument, and that answers nobody.
const [, , drive] = process.argv;
const root = await mkdtemp(join(tmpdir(), 'marrowleaf-shelf-'));
/** More than there are threads for files. */
const body = Array.from({ length: 40 }, (_, n) => ({ id: `c${n}`, title: 'One', file: `chapters/${n}.md` }));
await putFiles(root, {
  'Tide/book.json': { id: 'b1', title: 'Tide', body },
  'Away/book.json': { id: 'b2', title: 'Away', body },
});
await symlink(drive!, join(root, 'Away/chapters'));
const library = new Library({ getRoot: () => root });
const { active } = await library.listBooks();
console.log(active.map(({ title }) => title).sort());
await library.openBook('b2');
const { unread } = await library.loadAllChapters('b2');
console.log(unread.length, unread[0]?.error);
await library.writeChapter('b1', 'c0', 'Typed.');
console.log((await library.readChapter('b1', 'c0')).md);
closeSync(3); // The drive is gone, and whoever waits for it is told.
await rm(root, { recursive: true });
