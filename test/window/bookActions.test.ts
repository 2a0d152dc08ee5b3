import assert from 'node:assert/strict';
import { test } from 'node:test';
import { folderNameFor } from '../../src/main/library/names.ts';
import { workUnderWay } from '../../src/window/app/flush.ts';
import { IpcError, type ipcInvoke } from '../../src/window/app/request.ts';
import type { ConfirmOptions, PromptOptions } from '../../src/window/kit/dialogService.ts';
import { bookActions } from '../../src/window/shelf/bookActions.ts';

const BOOK = { id: 'b1', title: 'Salt' };

/** A writer who answers the dialogs, and a bookshelf on which some titles are taken. */
function stage({
  answer,
  taken = [],
  fail = {},
  isSynced = false,
}: {
  answer?: string;
  isSynced?: boolean;
  taken?: string[];
  fail?: Record<string, IpcError>;
}) {
  const log: string[] = [];
  const asked: Partial<PromptOptions & ConfirmOptions>[] = [];
  const request = async (channel: string, ...args: unknown[]) => {
    const call = [channel, ...args.filter((arg) => arg !== undefined)].join(' ');
    log.push(call);
    if (fail[call]) throw fail[call];
    return channel === 'library:nameStatus' ? { activeId: taken.includes(String(args[0])) ? 'b2' : null } : {};
  };
  const actions = bookActions({
    request: request as typeof ipcInvoke,
    dialogs: {
      async prompt(options) {
        asked.push(options);
        return answer ?? options.value ?? null;
      },
      async confirm(options) {
        asked.push(options);
        return answer !== 'no';
      },
    },
    toast: (message) => String(log.push(message)),
    showError: (error) => void log.push((error as Error).message),
    isSynced: () => isSynced,
    onChanged: () => void log.push('changed'),
  });
  return { log, asked, actions };
}

test('a new title is sent only when it is another one', async () => {
  const same = stage({});
  await same.actions.rename(BOOK);
  assert.deepEqual(same.log, []);

  const other = stage({ answer: 'Brine' });
  await other.actions.rename(BOOK);
  assert.deepEqual(other.log, ['book:rename b1 Brine', 'Renamed to "Brine".', 'changed']);
});

test('a window that is closed meanwhile can say what is being done', async () => {
  const { actions } = stage({ answer: 'Brine' });
  for (const [act, doing] of [
    [actions.rename, 'Renaming the book…'],
    [actions.clone, 'Copying the book…'],
  ] as const) {
    const done = act(BOOK);
    const said = new Set<unknown>();
    for (let moment = 0; moment < 50; moment++) {
      said.add(workUnderWay());
      await null;
    }
    await done;
    assert.deepEqual([...said], [undefined, doing]);
    assert.equal(workUnderWay(), undefined);
  }
});

test('a title is checked before it is used', async () => {
  const { log, actions } = stage({ taken: ['Brine'] });
  const check = actions.titleValidator('b1');
  assert.equal(await check('_Notes'), 'Book names cannot start with "_" or ".".');
  assert.equal(await check('.work'), 'Book names cannot start with "_" or ".".');
  assert.deepEqual(log, []);
  assert.equal(await check('Brine'), 'A book named "Brine" is already on the bookshelf.');
  assert.ok(!(await check('Salt')));
});

test('the name that is proposed for a copy is one of its own, however long the title', async () => {
  for (const title of ['A Grammar of Ferries '.repeat(8), 'Зима '.repeat(23), '冬'.repeat(80)]) {
    const { asked, actions } = stage({ taken: [] });
    await actions.clone({ id: 'b1', title });
    const folder = folderNameFor(asked[0]?.value);
    assert.match(folder, /… \(Copy\)$/);
    assert.notEqual(folder, folderNameFor(title));
  }
});

test('a copy is proposed under the first free name', async () => {
  const { asked, log, actions } = stage({ taken: ['Salt (Copy)', 'Salt (Copy 2)'] });
  await actions.clone(BOOK);
  assert.equal(asked[0]?.value, 'Salt (Copy 3)');
  assert.deepEqual(log.slice(3), ['book:clone b1 Salt (Copy 3)', 'Created "Salt (Copy 3)".', 'changed']);

  const all = Array.from({ length: 60 }, (_, at) => `Salt (Copy${at ? ` ${at + 1}` : ''})`);
  const full = stage({ taken: all });
  await full.actions.clone(BOOK);
  assert.equal(full.asked[0]?.value, 'Salt (Copy 49)');
  assert.equal(full.log.filter((line) => line.startsWith('library:nameStatus')).length, 48);
});

test('a book whose place is taken is restored under another name', async () => {
  const exists = new IpcError({ code: 'EXISTS', message: 'Taken.' });
  const { log, asked, actions } = stage({ fail: { 'book:restore b1': exists } });
  await actions.restore(BOOK);
  assert.equal(asked[0]?.title, 'Restore with a new name');
  assert.deepEqual(log, [
    'book:restore b1',
    'book:restore b1 Salt (Restored)',
    '"Salt (Restored)" is back on the bookshelf.',
    'changed',
  ]);
});

test('with cloud sync on, the question before a deletion says that it goes everywhere', async () => {
  for (const isSynced of [false, true]) {
    const { asked, actions } = stage({ isSynced });
    await actions.remove(BOOK);
    assert.equal(/ Cloud sync deletes it on your other computers, too\.$/.test(asked[0]!.message!), isSynced);
  }
});

test('a cancelled or failed deletion changes nothing', async () => {
  const cancelled = stage({ answer: 'no' });
  await cancelled.actions.remove(BOOK);
  assert.deepEqual(cancelled.log, []);

  const failed = stage({ fail: { 'book:delete b1': new IpcError({ message: 'The bin is full.' }) } });
  await failed.actions.remove(BOOK);
  assert.deepEqual(failed.log, ['book:delete b1', 'The bin is full.']);
});
