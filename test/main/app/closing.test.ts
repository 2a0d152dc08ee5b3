import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import { type TestContext, test } from 'node:test';
import { Closing } from '../../../src/main/app/closing.ts';
import type { ShellWindow } from '../../../src/shell/index.ts';
import { newProgram } from '../program.ts';

/** A program with a window that only takes notes, and time that passes when it is told to. */
async function closingProgram(t: TestContext) {
  const program = await newProgram(t);
  const { log } = program;
  const page: { hears: Promise<unknown> | undefined } = { hears: undefined };
  const window = Object.assign(new EventEmitter(), {
    place: { width: 1000, height: 700, left: 5, top: 6, maximized: true },
    send: async (event: string) => {
      log.push(event);
      await page.hears;
    },
    close: async () => void log.push('closed'),
  });
  const closing = new Closing(program, window as unknown as ShellWindow);
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const pass = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) {
      await settled();
      t.mock.timers.tick(1000);
    }
  };
  return { program, page, window, closing, log, pass };
}
const settled = () => new Promise(setImmediate);

test('the window closes when its page has saved and cloud sync has uploaded, once', async (t) => {
  const { program, window, log, pass } = await closingProgram(t);
  window.emit('closing');
  assert.deepEqual(program.settings.window, { width: 1000, height: 700, x: 5, y: 6, maximized: true });
  await pass(3);
  window.emit('flushed');
  window.emit('flushed');
  await settled();
  assert.deepEqual(log, ['app:flush', 'cloud:exiting true', 'cloud exitSync 25000', 'closed', 'closed']);
});

test('a page that does not answer is given up, but not while it has something written, or just had', async (t) => {
  const { program, window, log, pass } = await closingProgram(t);
  const save = Promise.resolve();
  program.writing.add(save);
  window.emit('closing');
  await pass(8);
  program.writing.delete(save);
  await pass(3);
  assert.deepEqual(log, ['app:flush']);
  await pass(1);
  assert.deepEqual(log, ['app:flush', 'closed']);
});

test('a page that writes one chapter after another is waited for, also when a look falls between two of them', async (t) => {
  const { program, window, log, pass } = await closingProgram(t);
  window.emit('closing');
  for (let chapter = 0; chapter < 10; chapter++) {
    program.wroteAt = performance.now();
    await pass(1);
  }
  assert.deepEqual(log, ['app:flush']);
});

test('while the writer is asked whether to close, no time limit answers for them', async (t) => {
  const { window, closing, log, pass } = await closingProgram(t);
  window.emit('closing');
  await pass(2);
  closing.hold();
  await pass(200);
  assert.deepEqual(log, ['app:flush']);
});

test('a page that a busy computer has not let hear of the close yet is waited for', async (t) => {
  const { page, window, log, pass } = await closingProgram(t);
  const hearing = Promise.withResolvers<void>();
  page.hears = hearing.promise;
  window.emit('closing');
  await pass(12);
  hearing.resolve();
  await pass(3);
  assert.deepEqual(log, ['app:flush']);
  await pass(1);
  assert.deepEqual(log, ['app:flush', 'closed']);
});

test('an install that fails leaves the next close as careful as ever', async (t) => {
  const { window, closing, log, pass } = await closingProgram(t);
  closing.letGo();
  window.emit('closing');
  await pass(10);
  window.emit('closing');
  assert.deepEqual(log, ['closed', 'app:flush']);
});
