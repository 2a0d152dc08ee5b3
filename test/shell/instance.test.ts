import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm, rmdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { callInstance } from '../../src/shell/instance.ts';

const PROGRAM = `
  import { takeInstanceLock } from './src/shell/instance.ts';
  while (Date.now() < Number(process.argv[2]));
  let answer = 'here';
  const isFirst = await takeInstanceLock(process.argv[1], () => {
    console.log('started again');
    return answer;
  });
  console.log(isFirst ? 'first' : 'second');
  if (!isFirst) process.exit();
  process.stdin.on('data', () => {
    answer = 'ending';
  });
`;

test('one program runs for a data folder, however deep it lies; a killed one leaves the place to one', async (t) => {
  const root = await mkdtemp(join(tmpdir(), 'marrowleaf-instance-'));
  const folder = join(root, ...Array<string>(6).fill('a folder of many letters'));
  const started = new Set<ReturnType<typeof spawn>>();
  t.after(async () => {
    for (const program of started) program.kill('SIGKILL');
    await rm(root, { recursive: true });
  });
  const start = (at = 0) => {
    const program = spawn(process.execPath, ['--input-type=module', '-e', PROGRAM, folder, String(at)], {
      timeout: 60_000,
    });
    started.add(program);
    program.stdout.setEncoding('utf8');
    return { program, says: async () => (await once(program.stdout, 'data'))[0].trim() };
  };
  assert.equal(await callInstance(folder), false);
  const first = start();
  assert.equal(await first.says(), 'first');
  const knock = first.says();
  assert.equal(await start().says(), 'second');
  assert.equal(await knock, 'started again');
  const call = first.says();
  assert.equal(await callInstance(folder), true);
  assert.equal(await call, 'started again');
  const inTheWay = join(folder, 'writable');
  await mkdir(inTheWay);
  assert.equal(await start().says(), 'second', 'the running program is called on a full disk, too');
  await rmdir(inTheWay);
  first.program.kill('SIGKILL');
  await once(first.program, 'exit');
  assert.equal(await callInstance(folder), false);
  const soon = Date.now() + 1000;
  const starts = [soon, soon, soon, soon, soon, soon, soon, soon].map((at) => start(at));
  const next = await Promise.all(starts.map(({ says }) => says()));
  const isFirst = (said: string) => said.startsWith('first');
  assert.deepEqual(next.filter(isFirst).length, 1, next.join());

  // One that is ending is waited for, and so is one that says nothing for a while.
  const last = starts[next.findIndex(isFirst)]!;
  last.program.stdin.write('end');
  const waiting = start();
  const said = waiting.says();
  assert.equal((await last.says()).split('\n')[0], 'started again');
  if (process.platform !== 'win32') last.program.kill('SIGSTOP');
  assert.equal(await Promise.race([said, sleep(500, 'waits')]), 'waits');
  last.program.kill('SIGKILL');
  assert.equal(await said, 'first');
});
