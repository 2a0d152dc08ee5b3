import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ShelfInfo } from '../../src/shared/settings/types.ts';
import { workUnderWay } from '../../src/window/app/flush.ts';
import { IpcError, type ipcInvoke } from '../../src/window/app/request.ts';
import { type SwitchOptions, switchBookshelf } from '../../src/window/shelf/bookshelfSwitch.ts';
import { copyResultText, refusal, switchQuestion } from '../../src/window/shelf/switchMessages.ts';

const shelf = (path: string, more: Partial<ShelfInfo> = {}) => ({ path, books: 0, ...more }) as ShelfInfo;

function stage(answers: Record<string, unknown>, options: SwitchOptions & { decline?: string } = {}) {
  const log: string[] = [];
  const tools = {
    async request(channel: string, ...args: unknown[]) {
      const answer = answers[`${channel} ${args[0]}`] ?? answers[channel];
      await null;
      log.push(channel, ...(workUnderWay() ? [`closing waits: ${workUnderWay()}`] : []));
      if (answer instanceof Error) throw answer;
      return answer;
    },
    dialogs: {
      async confirm({ title }: { title: string }) {
        log.push(title);
        return title !== options.decline;
      },
      async alert({ title }: { title: string }) {
        log.push(title);
        return true as const;
      },
    },
    toast: (message: string) => String(log.push(message)),
    showError: (error: unknown) => void log.push((error as Error).message),
    showBusy: (title: string) => void log.push(title),
    hideBusy: () => void log.push('free'),
    mayLeave: async () => true,
    async flush() {
      log.push('flushed');
      return [];
    },
    reloadPage: () => void log.push('reloaded'),
    latest: () => ({ ...options, libraryPath: '/old' }),
  };
  return {
    log,
    run: (path: string) => switchBookshelf(path, { ...tools, request: tools.request as typeof ipcInvoke }),
  };
}

test('a bookshelf that stays closed leaves the way free for the next attempt', async () => {
  const current = stage({ 'bookshelf:inspect': shelf('/old', { current: true }) });
  await current.run('/old');
  assert.deepEqual(current.log, ['bookshelf:inspect', 'That bookshelf is already open.', 'free']);

  const busy = new IpcError({ code: 'BUSY', message: 'Another switch is running.' });
  const refused = stage({ 'bookshelf:inspect': shelf('/new'), 'bookshelf:switch': busy });
  await refused.run('/new');
  assert.deepEqual(refused.log.slice(2), [
    'Opening the other bookshelf…',
    'flushed',
    'bookshelf:switch',
    'Another switch is running.',
    'free',
  ]);
});

test('an empty bookshelf is offered the books of the one left, and the window starts afresh', async () => {
  const answers = {
    'bookshelf:inspect /new': shelf('/new'),
    'bookshelf:inspect /old': shelf('/old', { books: 3 }),
    'settings:copyLibrary': { copied: 2, archive: false, skipped: ['Salt'], failed: [] },
    'app:reload': new IpcError({ message: 'gone' }),
  };
  const { log, run } = stage(answers, { onBefore: () => log.push('before') });
  await run('/new');
  assert.deepEqual(log.slice(4), [
    'bookshelf:switch',
    'before',
    'bookshelf:inspect',
    'free',
    'Copy your books?',
    'Copying your books…',
    'settings:copyLibrary',
    'closing waits: Copying your books…',
    'free',
    'Not every book was copied',
    'Opening the other bookshelf…',
    'app:reload',
    'reloaded',
  ]);

  const late = stage(answers); // the window is about to reload: nothing else may start
  await late.run('/new');
  assert.deepEqual(late.log, []);
});

test('the question names the settings that will be used', () => {
  const own = switchQuestion(shelf('/new', { hasSettings: true, configDir: '/new/config' }), 'Not saved.');
  assert.match(
    own.message,
    /^Marrowleaf will open the bookshelf in\n\/new\n\nIt has its own settings \(in \/new\/config\)/,
  );
  assert.match(own.message, /switch back\.\n\nNot saved\.$/);
  assert.equal(switchQuestion(shelf('/new'), '').confirmLabel, 'Open it with default settings');
  assert.match(refusal(shelf('/x', { isConfig: true, isBook: true }))!, /settings folder/);
});

test('the report of a copy lists what was left out', () => {
  const failed = Array.from({ length: 10 }, (_, at) => ({ name: `b${at}`, message: 'locked' }));
  assert.equal(copyResultText({ copied: 3, archive: true, skipped: [], failed: [] }, '/old'), '');
  const report = copyResultText({ copied: 1, archive: true, skipped: ['Salt', 'Brine'], failed }, '/old').split('\n');
  assert.equal(report[0], 'Copied: 1 book folder, and the archived books.');
  assert.match(report[1]!, /the same name: Salt, Brine\.$/);
  assert.deepEqual(report.slice(10), ['• b7: locked', '• and 2 more', '', 'The originals are still in', '/old']);
});
