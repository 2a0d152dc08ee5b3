import assert from 'node:assert/strict';
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { settingsPath } from '../../../src/main/settings/paths.ts';
import { snapshot } from '../library/shelf.ts';
import { newProgram, type TestProgram } from '../program.ts';

const besides = ({ settings }: TestProgram, ...names: string[]) => join(settings.libraryPath, '..', ...names);

async function newBook(folder: string, text = 'A text.'): Promise<void> {
  await mkdir(join(folder, 'chapters'), { recursive: true });
  await writeFile(join(folder, 'book.json'), '{}');
  await writeFile(join(folder, 'chapters/one.md'), text);
}

test('a switch ends all work on the old bookshelf before the new one opens', async (t) => {
  const program = await newProgram(t);
  const { log } = program;
  const stopped = Promise.withResolvers<void>();
  program.aiWork.add({
    async stop() {
      log.push('stop AI');
      stopped.resolve();
    },
  });
  const other = besides(program, 'Other');
  const slowly = async (change: string) => {
    await new Promise((done) => setTimeout(done, 50));
    log.push(`${change} in ${program.library.root() === other ? 'the wrong' : 'its'} bookshelf`);
  };
  program.writing.add(stopped.promise.then(() => slowly('import')));
  const { stop } = program.watcher;
  program.watcher.stop = async () => {
    await stop();
    void program.library.serial(() => slowly('late save'));
  };
  const reply = await program.ask('bookshelf:switch', other);
  assert.partialDeepStrictEqual(reply, { ok: true, data: { created: true, settings: { libraryPath: other } } });
  assert.deepEqual(log, [
    'stop AI',
    'import in its bookshelf',
    'cloud exitSync 25000',
    'cloud dispose',
    'stop watching',
    'late save in its bookshelf',
    'watch',
    'cloud start',
  ]);
  assert.equal(program.library.root(), other);
  assert.partialDeepStrictEqual(await program.ask('bookshelf:recent'), {
    data: [{ path: besides(program, 'Tallowmark') }],
  });
});

test('a new, empty folder opens as a bookshelf, and can be reached from then on', async (t) => {
  const program = await newProgram(t);
  const other = besides(program, 'Other');
  await mkdir(other);
  assert.partialDeepStrictEqual(await program.ask('bookshelf:switch', other), { ok: true, data: { created: true } });
  assert.partialDeepStrictEqual(await program.ask('library:list'), { data: { active: [], root: other } });
});

test('a switch that fails leaves everything running as it was', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const { log, settings } = program;
  const other = besides(program, 'Other');
  await mkdir(settingsPath(other), { recursive: true }); // there, but no file that can be read
  assert.partialDeepStrictEqual(await program.ask('bookshelf:switch', other), { error: { code: 'NOT_SAVED' } });
  assert.equal(program.settings, settings);
  assert.equal(program.stores.bookshelf, settings.libraryPath);
  assert.deepEqual(log.slice(-2), ['watch', 'cloud start']);
});

test('folders that are no bookshelf are refused before anything stops', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const folder = (...names: string[]) => besides(program, ...names);
  await newBook(folder('A book.config'));
  await mkdir(folder('Loose/chapters'), { recursive: true });
  await writeFile(folder('Loose/chapters/one.md'), 'Text');
  await mkdir(folder('Old.config/fonts'), { recursive: true });
  const cases: [string, string][] = [
    [folder('A book.config'), 'IS_BOOK'],
    [folder('Loose'), 'IS_BOOK'],
    [folder('Old.config'), 'IS_CONFIG'],
    [folder('Tallowmark.config'), 'IS_CONFIG'],
    [folder('Tallowmark/Inner'), 'INSIDE'],
    [folder(), 'CONTAINS'],
    ['Books', 'BAD_PATH'],
    ['', 'BAD_PATH'],
  ];
  for (const [path, code] of cases)
    assert.partialDeepStrictEqual(await program.ask('bookshelf:switch', path), { error: { code } }, path);
  const same = await program.ask('bookshelf:switch', program.settings.libraryPath.toUpperCase());
  assert.equal(same.ok && same.data?.created, undefined);
  assert.deepEqual(program.log, []);
  const twice = [program.ask('bookshelf:switch', folder('B')), program.ask('bookshelf:switch', folder('C'))];
  assert.deepEqual(
    (await Promise.all(twice)).map((reply) => reply.ok || reply.error.code),
    [true, 'BUSY'],
  );
});

test('a bookshelf that was unpacked into an empty one can be opened', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const open = program.settings.libraryPath;
  const inner = join(open, 'Tallowmark');
  await newBook(join(inner, 'Tide'));
  await newBook(join(open, '_Archive/Ebb'));
  assert.partialDeepStrictEqual(await program.ask('bookshelf:switch', inner), { error: { code: 'INSIDE' } });
  await rm(join(open, '_Archive'), { recursive: true });
  assert.partialDeepStrictEqual(await program.ask('bookshelf:switch', inner), { ok: true });
  assert.partialDeepStrictEqual(await program.ask('library:list'), {
    data: { active: [{ title: 'Tide' }], root: inner },
  });
});

test('copied books are the same to the byte, and nothing in the other bookshelf is touched', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const from = program.settings.libraryPath;
  const to = besides(program, 'Copy');
  await newBook(join(from, 'One'));
  await newBook(join(from, 'Two'));
  await newBook(join(from, '$1 a Day'));
  await newBook(join(from, '_Archive/Old'));
  await mkdir(join(from, '_Series'));
  await newBook(join(to, 'Two'), 'Another text.');
  assert.deepEqual(await program.ask('settings:copyLibrary', from, to), {
    ok: true,
    data: { copied: 2, archive: true, skipped: ['Two'], failed: [] },
  });
  for (const name of ['One', '$1 a Day', '_Archive'])
    assert.deepEqual(await snapshot(join(to, name)), await snapshot(join(from, name)));
  assert.deepEqual((await readdir(to)).sort(), ['$1 a Day', 'One', 'Two', '_Archive']);
  assert.partialDeepStrictEqual(await program.ask('settings:copyLibrary', from, join(from, 'In')), { ok: false });
});
