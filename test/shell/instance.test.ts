import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';

const PROGRAM = `
  import { takeInstanceLock } from './src/shell/instance.ts';
  const isFirst = await takeInstanceLock(process.argv[1], () => console.log('started again'));
  console.log(isFirst ? 'first' : 'second');
  if (!isFirst) process.exit();
`;

test('one program runs for a data folder, however deep it lies; a killed one leaves the place free', async (t) => {
  const root = await mkdtemp(join(tmpdir(), 'marrowleaf-instance-'));
  const folder = join(root, ...Array<string>(6).fill('a folder of many letters'));
  const start = () => {
    const program = spawn(process.execPath, ['--input-type=module', '-e', PROGRAM, folder], { timeout: 20_000 });
    program.stdout.setEncoding('utf8');
    return { program, says: async () => (await once(program.stdout, 'data'))[0].trim() };
  };
  const first = start();
  assert.equal(await first.says(), 'first');
  const knock = first.says();
  assert.equal(await start().says(), 'second');
  assert.equal(await knock, 'started again');
  first.program.kill('SIGKILL');
  await once(first.program, 'exit');
  const next = start();
  t.after(async () => {
    next.program.kill('SIGKILL');
    await rm(root, { recursive: true });
  });
  assert.equal(await next.says(), 'first');
});
