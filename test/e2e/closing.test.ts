import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { type Program, startProgram } from './program.ts';

const BOOK = {
  id: '0123456789',
  title: 'Tides',
  body: [{ type: 'chapter', id: 'abcdef0123', title: 'One', file: 'chapters/one.md' }],
};
const books = { 'Tides/book.json': JSON.stringify(BOOK), 'Tides/chapters/one.md': 'At first.\n' };

/** What a screen with unsaved text does when the window closes. */
const SAVE_ON_FLUSH = `void bookApi.on('app:flush', () =>
  bookApi.invoke('chapter:write', '${BOOK.id}', '${BOOK.body[0]!.id}', 'At last.', { base: 'At first.\\n' }))`;

const cases: Record<string, { env?: Record<string, string>; end(program: Program): Promise<unknown> }> = {
  'what the page saves last is on the disk when the program has ended': { end: (program) => program.close() },
  'a save that the disk holds up longer than the window waits is finished all the same': {
    env: { NODE_OPTIONS: '--import=./test/e2e/slowDisk.ts' },
    end: (program) => program.close(),
  },
  'a program that is told to end from outside lets the page save first': {
    end(program) {
      program.process.kill('SIGTERM');
      return program.ended();
    },
  },
};
for (const [name, { env, end }] of Object.entries(cases))
  test(name, async () => {
    await using program = await startProgram({ books, env });
    await program.page.evaluate(SAVE_ON_FLUSH);
    await end(program);
    assert.equal(await readFile(join(program.bookshelf, 'Tides/chapters/one.md'), 'utf8'), 'At last.\n');
  });
