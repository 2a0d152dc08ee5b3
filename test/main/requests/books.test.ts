import assert from 'node:assert/strict';
import { utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { putFiles } from '../library/shelf.ts';
import { newProgram } from '../program.ts';

test('opening a book tells what came in from outside, and of doubtful files once in a run', async (t) => {
  const program = await newProgram(t);
  const { id } = await program.library.createBook({ title: 'Tide' });
  const chapters = join(program.settings.libraryPath, 'Tide', 'chapters');
  await writeFile(join(chapters, 'storm.md'), '# The Storm\n\nWind.');
  await writeFile(
    join(chapters, 'old.md'),
    Buffer.concat([Buffer.from('Caf\xe9\n', 'latin1'), Buffer.from('été déjà')]),
  );
  await utimes(join(chapters, 'old.md'), 1, 1);
  program.log.length = 0;

  const open = async () => {
    const reply = await program.ask('book:open', id);
    assert.ok(reply.ok && reply.data);
    return reply.data;
  };
  const { adopted, unsure } = await open();
  assert.deepEqual(adopted, ['Old', 'The Storm']);
  assert.equal(unsure?.[0]?.encoding, 'mixed');
  assert.ok(program.log.includes(`cloud markDirty ${id}`));
  const again = await open();
  assert.ok(!('adopted' in again) && !('unsure' in again));
});

test('a chapter that no page could hold is refused in words', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  await putFiles(program.library.root(), {
    'Tide/book.json': { id: 'tide', title: 'Tide', body: [{ type: 'chapter', id: 'long', file: 'chapters/Long.md' }] },
    'Tide/chapters/Long.md': 'a\n\n'.repeat(400_000),
  });
  const reply = await program.ask('chapter:read', 'tide', 'long');
  assert.match(!reply.ok ? reply.error.message : '', /^“Long\.md” is too long to be shown\. Divide it/);
});

test('a number in a series is checked before anything is saved', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const { id } = await program.library.createBook({ title: 'Tide' });
  const save = (seriesNumber: unknown) => program.ask('book:updateMeta', id, { series: 'Sea', seriesNumber });
  for (const number of ['2.5', ' 12 ', '', null, 7]) assert.ok((await save(number)).ok, `${number}`);
  for (const number of ['2.345', '12345', '-1', 'two']) {
    const reply = await save(number);
    assert.equal(!reply.ok && reply.error.code, 'BAD_SERIES', `${number}`);
  }
});
