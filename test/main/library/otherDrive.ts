import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Library } from '../../../src/main/library/index.ts';
import { putFiles, snapshot } from './shelf.ts';

/** Archives a book to the drive given as the argument, first while it has no room for it, and restores it. */
const drive = process.argv[2]!;
const root = await mkdtemp(join(tmpdir(), 'marrowleaf-shelf-'));
try {
  await mkdir(join(drive, 'Archive'));
  await symlink(join(drive, 'Archive'), join(root, '_Archive'));
  await putFiles(root, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body: [{ id: 'a', file: 'chapters/a.md' }] },
    'Tide/chapters/a.md': 'The sea.',
    'Tide/images/map.png': Buffer.alloc(300_000, 7),
    'Tide/.versions/a.md': 'Once, the sea.',
  });
  const library = new Library({ getRoot: () => root });
  await library.listBooks();
  const before = await snapshot(join(root, 'Tide'));

  await writeFile(join(drive, 'ballast'), Buffer.alloc(900_000));
  await assert.rejects(library.archiveBook('b1'), { code: 'ENOSPC' });
  assert.deepEqual(await snapshot(join(root, 'Tide')), before);
  assert.deepEqual(await readdir(join(drive, 'Archive')), []);

  await rm(join(drive, 'ballast'));
  await library.archiveBook('b1');
  assert.deepEqual(await snapshot(join(drive, 'Archive/Tide')), before);
  assert.deepEqual(
    (await readdir(root)).filter((name) => name.includes('Tide')),
    [],
  );
  await library.restoreBook('b1');
  assert.deepEqual(await snapshot(join(root, 'Tide')), before);
  assert.deepEqual(await readdir(join(drive, 'Archive')), []);
  console.log('moved there and back');
} finally {
  await rm(root, { recursive: true });
}
