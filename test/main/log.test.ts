import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { test } from 'node:test';

const PROGRAM = `
  import { logStrayFailures } from './src/main/log.ts';
  import { setTimeout as sleep } from 'node:timers/promises';
  logStrayFailures();
  let failures = 0;
  process.on('uncaughtException', () => failures++);
  process.once('SIGUSR2', async () => {
    for (const text of ['Nobody', 'reads', 'this.']) {
      console.error(text);
      await sleep(20);
    }
    setTimeout(() => { throw new Error('A stray failure.'); });
    await sleep(100);
    process.exit(failures);
  });
  console.log('ready');
  setInterval(() => {}, 1000);
`;

test('a stray failure is noted once, also when nobody reads the log any more', {
  skip: process.platform === 'win32',
}, async () => {
  const child = spawn(process.execPath, ['--input-type=module', '-e', PROGRAM], { timeout: 10_000 });
  await once(child.stdout, 'data');
  child.stdout.destroy();
  child.stderr.destroy();
  child.kill('SIGUSR2');
  assert.deepEqual(await once(child, 'exit'), [1, null]);
});
