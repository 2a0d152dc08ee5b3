import assert from 'node:assert/strict';
import { mkdir, rename, rm, symlink } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { configDirFor } from '../../../src/main/settings/paths.ts';
import { startShelf } from '../../../src/main/shelf/lifecycle.ts';
import { namesIn } from '../computer.ts';
import { putFiles, snapshot } from '../library/shelf.ts';
import { newProgram, type TestProgram } from '../program.ts';

/** A program that has just started, whose drive was taken out before. */
async function startWithoutDrive(t: TestContext) {
  const program = await newProgram(t);
  const drive = join(program.settings.libraryPath, '../drive');
  const shelf = join(drive, 'Books');
  await putFiles(shelf, { 'Tide/One.md': 'The sea.' });
  await program.ask('bookshelf:switch', shelf);
  await program.ask('settings:save', { editorWidth: 800 });
  await program.library.listBooks();
  await rename(drive, `${drive} away`);
  Object.assign(program, await program.stores.loadSettings(), { cloud: undefined });
  program.library.index = new Map();
  program.log.length = 0;
  return { program, drive };
}

/** Complete when the window has been told that the bookshelf is back. */
const comeBack = (program: TestProgram) =>
  new Promise<void>((tell) =>
    Object.assign(program.window!, { send: (event: string) => event === 'bookshelf:back' && tell() }),
  );

test('a bookshelf whose drive is missing at the start is left alone, and opens with its settings when it is back', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { program, drive } = await startWithoutDrive(t);
  const before = await snapshot(join(`${drive} away`, 'Books'));
  await mkdir(drive); // where the drive will be
  await startShelf(program);
  assert.deepEqual(program.log, []); // neither watched nor synced
  assert.equal(await program.library.isReachable(), false);
  assert.partialDeepStrictEqual(await program.ask('library:list'), { error: { code: 'SHELF_MISSING' } });
  assert.partialDeepStrictEqual(await program.ask('book:create', { title: 'New' }), {
    error: { code: 'SHELF_MISSING' },
  });
  assert.partialDeepStrictEqual(await program.ask('settings:save', { editorWidth: 700 }), { ok: false });
  assert.deepEqual(await namesIn(drive), []);

  const isBack = comeBack(program);
  await rm(drive, { recursive: true });
  await rename(`${drive} away`, drive);
  await isBack;
  assert.equal(program.settings.editorWidth, 700); // as it was set meanwhile
  assert.deepEqual(program.log, ['watch', 'cloud start']);
  assert.deepEqual(await snapshot(join(drive, 'Books')), before);
});

test('another bookshelf can be opened in place of one that is missing, and so can a new one in its folder', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { program, drive } = await startWithoutDrive(t);
  await startShelf(program);
  const other = join(drive, '../Other');
  assert.partialDeepStrictEqual(await program.ask('bookshelf:switch', other), { ok: true });
  assert.deepEqual(await namesIn(other), ['AGENTS.md', 'CLAUDE.md', 'README.md']);
  const recent = await program.ask('bookshelf:recent');
  assert.deepEqual(recent.ok && recent.data?.map(({ path }) => basename(path)), ['Tallowmark']);

  await rm(other, { recursive: true });
  await mkdir(other);
  assert.equal(await program.library.isReachable(), false); // the settings beside it tell that it held a bookshelf
  assert.partialDeepStrictEqual(await program.ask('bookshelf:switch', other), { ok: true });
  assert.equal(await program.library.isReachable(), true);
  assert.ok(!(await namesIn(join(drive, '..'))).includes('drive'));

  const settings = configDirFor(other);
  await rename(settings, `${settings} away`);
  await symlink(settings, settings); // nobody can tell what is in it
  assert.equal(await program.library.isReachable(), true);
  await rm(settings);
  await rename(`${settings} away`, settings);

  await putFiles(other, { 'Tide/One.md': 'The sea.' });
  assert.equal(await program.library.isReachable(), true);
  await rm(other, { recursive: true });
  await rm(settings, { recursive: true });
  assert.partialDeepStrictEqual(
    await program.ask('bookshelf:switch', other),
    { ok: true },
    'nothing is left to come back',
  );
  assert.equal(await program.library.isReachable(), true);
});
