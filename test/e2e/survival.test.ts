import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { startProgram } from './program.ts';

const program = await startProgram({ books: { 'Tide/One.md': 'The sea.' } });
after(() => program[Symbol.asyncDispose]());

const shelf = () => program.page.getByText('Tide').first().waitFor();
const browsers = (): number[] => {
  const { stdout } = spawnSync('pgrep', ['-f', `remote-debugging-pipe.*${program.documents}`], { encoding: 'utf8' });
  return stdout.split('\n').filter(Boolean).map(Number);
};

test('a second start ends by itself and leaves the first alone', async () => {
  assert.deepEqual(await once(program.launch(), 'exit'), [0, null]);
  await shelf();
});

test('a killed browser is started again under the running program', async () => {
  const old = browsers();
  for (const pid of old) process.kill(pid, 'SIGKILL');
  while (!browsers().some((pid) => !old.includes(pid))) await sleep(20);
  await program.attach();
  await shelf();
});

test('the browser ends with a killed program, and the next start is clean', async () => {
  program.process.kill('SIGKILL');
  await program.ended();
  await program.start();
  await shelf();
  await assert.rejects(access(join(program.documents, '.userdata/browser-damaged')));
  await program.close();
  assert.deepEqual(browsers(), []);
});
