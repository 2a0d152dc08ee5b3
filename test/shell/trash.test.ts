import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { trash } from '../../src/shell/trash.ts';

const onLinux = { skip: process.platform !== 'linux' };

test('what goes to the recycle bin says where it came from, and replaces nothing there', onLinux, async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-trash-'));
  t.after(() => rm(folder, { recursive: true }));
  process.env.XDG_DATA_HOME = join(folder, 'data');
  const book = join(folder, 'Ebb & flöd');
  for (const text of ['first', 'second']) {
    await mkdir(book);
    await writeFile(join(book, 'one.md'), text);
    await trash(book);
    assert.equal(existsSync(book), false);
  }
  const bin = join(folder, 'data/Trash');
  assert.deepEqual((await readdir(join(bin, 'files'))).sort(), ['Ebb & flöd', 'Ebb & flöd.2']);
  assert.equal(await readFile(join(bin, 'files/Ebb & flöd.2/one.md'), 'utf8'), 'second');
  const [head, path, date] = (await readFile(join(bin, 'info/Ebb & flöd.2.trashinfo'), 'utf8')).split('\n');
  assert.equal(head, '[Trash Info]');
  assert.equal(decodeURIComponent(path!), `Path=${book}`);
  assert.match(date!, /^DeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/);
  await assert.rejects(trash(book), { code: 'ENOENT' });
});

test('a file on another volume goes to the trash of that volume', onLinux, async (t) => {
  const other = '/dev/shm';
  if (!existsSync(other) || (await stat(other)).dev === (await stat(tmpdir())).dev) return t.skip('one volume only');
  const folder = await mkdtemp(join(other, 'marrowleaf-trash-'));
  process.env.XDG_DATA_HOME = await mkdtemp(join(tmpdir(), 'marrowleaf-trash-'));
  const file = join(folder, 'one.md');
  await writeFile(file, 'text');
  await trash(file);
  const bin = join(other, `.Trash-${process.getuid!()}`);
  const names = (await readdir(join(bin, 'info'))).map(async (name) => ({
    name: name.replace(/\.trashinfo$/, ''),
    info: await readFile(join(bin, 'info', name), 'utf8'),
  }));
  const entry = (await Promise.all(names)).find(({ info }) => info.includes(`Path=${folder.slice(other.length + 1)}/`));
  assert.ok(entry);
  assert.equal(await readFile(join(bin, 'files', entry.name), 'utf8'), 'text');
  await rm(join(bin, 'files', entry.name));
  await rm(join(bin, 'info', `${entry.name}.trashinfo`));
  await rm(folder, { recursive: true });
  await rm(process.env.XDG_DATA_HOME, { recursive: true });
});
