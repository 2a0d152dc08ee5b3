import assert from 'node:assert/strict';
import { rename, rm, statfs, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { Library } from '../../../src/main/library/index.ts';
import { putFiles, snapshot } from './shelf.ts';

/**
 * Run on a small drive of its own, given as the argument: replaces a book's manuscript with ever more room on the drive,
 * and prints how often it was refused before it went through.
 */
const drive = process.argv[2]!;
const root = join(drive, 'Books');
const bin = join(drive, 'bin');
const ballast = join(drive, 'ballast');
const dir = join(root, 'Tide');
const chapters = Array.from({ length: 5 }, (_, n) => ({
  type: 'chapter',
  id: `c${n}`,
  title: `${n}`,
  file: `chapters/${n}.md`,
}));
await putFiles(drive, {
  'bin/x': '',
  'Books/Tide/book.json': { id: 'b1', title: 'Tide', body: chapters },
  'Books/Tide/.notes.json': { c1: [{ id: 'n1', text: 'Check this.' }] },
  'Books/Tide/images/map.png': Buffer.alloc(9000, 7),
  ...Object.fromEntries(chapters.map(({ file }) => [`Books/Tide/${file}`, `Old text of ${file}. `.repeat(300)])),
});

const library = new Library({ getRoot: () => root, moveToTrash: (path) => rename(path, join(bin, basename(path))) });
await library.updateMeta('b1', { author: 'Ada' });
await library.listBooks();
await library.uncopied.keepAll();
const before = await snapshot(dir);
const structure = { body: Array.from({ length: 12 }, (_, n) => ({ title: `New ${n}`, md: 'New text. '.repeat(900) })) };

let refused = 0;
for (let room = 0; ; room += 4096) {
  const { bavail, bsize } = await statfs(drive);
  await writeFile(ballast, Buffer.alloc(Math.max(0, bavail * bsize - room)));
  const outcome = await library
    .replaceManuscript('b1', {
      structure,
      archiveTitle: refused % 2 ? 'Tide before' : '',
      patch: { title: 'High Tide' },
    })
    .catch((error: Error) => error);
  await rm(ballast);
  if (!(outcome instanceof Error)) break;
  refused++;
  assert.match(outcome.message, /\(ENOSPC\).*(The book was left as it was|Nothing was changed)\.$/);
  assert.deepEqual(await snapshot(dir), before);
}
assert.equal((await snapshot(join(root, 'High Tide')))['chapters/0.md'], undefined);
console.log(refused);
