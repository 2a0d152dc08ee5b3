import assert from 'node:assert/strict';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { PageSaving } from '../../../src/window/characters/pageSaving.ts';
import { newProgram } from '../../main/program.ts';
import { requestsTo } from '../requestsTo.ts';

test('what the writer types on while a question stands over their page is copied, without a word', async (t) => {
  const program = await newProgram(t);
  const { id } = await program.library.createBook({ title: 'Tide' });
  const { dir } = await program.library.locate(id);
  const scope = { kind: 'book', id } as const;
  await program.library.characters.writeNotes(scope, 'rulings', 'Before.\n');
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const told: string[] = [];
  const page = new PageSaving({
    ...{ id: 'rulings', bookId: id, text: 'Before.\n', label: () => 'the Rulings page' },
    request: requestsTo(program),
    toast: (message) => String(told.push(message)),
    copyText: async () => {},
    write: (text, options) => requestsTo(program)('characters:notesWrite', scope, 'rulings', text, options),
  });
  await writeFile(join(dir, 'notes/rulings.md'), 'THEIRS.\n');
  page.setText('MINE.\n');
  await page.save();
  assert.equal(page.getView().status, 'conflict');
  const copies = async () => {
    const all = await readdir(join(dir, '.versions')).catch((): string[] => []); // the first copy makes the folder
    const names = all.filter((name) => /--unsaved(?:-\d+)?\.md$/.test(name));
    return Promise.all(names.map((name) => readFile(join(dir, '.versions', name), 'utf8')));
  };
  for (const text of ['MINE, for a minute.\n', 'MINE, for a minute, then for two.\n']) {
    page.setText(text);
    t.mock.timers.tick(60_000);
    while (!(await copies()).includes(text)) await new Promise(setImmediate);
  }
  assert.deepEqual(told, []);
});

test('whoever types on and on in a page has it saved all the same', (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const saved: string[] = [];
  const page = new PageSaving({
    ...{ id: 'rulings', bookId: 'b1', text: '', label: () => 'the Rulings page' },
    request: async () => assert.fail(),
    toast: () => '',
    copyText: async () => {},
    write: async (text) => saved.push(text),
  });
  for (let key = 1; key <= 12; key++) {
    page.setText('.'.repeat(key));
    t.mock.timers.tick(500);
  }
  assert.equal(saved.length, 1);
});
