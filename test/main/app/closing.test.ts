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
  const window = Object.assign(new EventEmitter(), {
    place: { width: 1000, height: 700, left: 5, top: 6, maximized: true },
    send: program.window!.send,
    close: async () => void log.push('closed'),
  });
  program.window = window as unknown as ShellWindow;
  const closing = new Closing(program, program.window);
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const pass = (seconds: number) => t.mock.timers.tick(seconds * 1000);
  return { program, window, closing, log, pass };
}
const settled = () => new Promise(setImmediate);

test('the window closes when its page has saved and cloud sync has uploaded, once', async (t) => {
  const { program, window, log, pass } = await closingProgram(t);
  window.emit('closing');
  assert.deepEqual(program.settings.window, { width: 1000, height: 700, x: 5, y: 6, maximized: true });
  pass(3);
  window.emit('flushed');
  await settled();
  window.emit('flushed');
  assert.deepEqual(log, ['app:flush', 'cloud:exiting true', 'cloud exitSync 25000', 'closed', 'closed']);
});

test('a page that does not answer is given up, but not while it has something written', async (t) => {
  const { program, window, log, pass } = await closingProgram(t);
  const save = Promise.resolve();
  program.writing.add(save);
  window.emit('closing');
  pass(4);
  pass(4);
  assert.deepEqual(log, ['app:flush']);
  program.writing.delete(save);
  pass(4);
  assert.deepEqual(log, ['app:flush', 'closed']);
});

test('an install that fails leaves the next close as careful as ever', async (t) => {
  const { window, closing, log, pass } = await closingProgram(t);
  closing.letGo();
  window.emit('closing');
  pass(10);
  window.emit('closing');
  assert.deepEqual(log, ['closed', 'app:flush']);
});
