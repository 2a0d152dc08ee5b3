import assert from 'node:assert/strict';
import { type SpawnOptions, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { copyFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { type TestContext, test } from 'node:test';

/** An empty project with an npm of its own, however deep it lies. */
async function newProject(t: TestContext, npm: string): Promise<SpawnOptions> {
  const root = await mkdtemp(join(tmpdir(), 'marrowleaf-setup-'));
  t.after(() => rm(root, { recursive: true }));
  const cwd = join(root, ...Array<string>(6).fill('a folder of many letters'));
  await mkdir(cwd, { recursive: true });
  await copyFile('package-lock.json', join(cwd, 'package-lock.json'));
  await writeFile(join(cwd, 'npm'), `#!/bin/sh\n${npm}\n`, { mode: 0o755 });
  return { cwd, env: { ...process.env, PATH: `${cwd}:${process.env.PATH}` }, timeout: 10_000 };
}
const SETUP = [resolve('scripts/setup.js'), 'start.ts'];
const onLinux = { skip: process.platform === 'win32' };

test('a first start without a network says so', onLinux, async (t) => {
  const { status, stderr } = spawnSync(process.execPath, SETUP, await newProject(t, 'exit 1'));
  assert.equal(status, 1);
  assert.match(String(stderr), /Is this computer online\?/);
});

test('an installation ends with the start that asked for it, and spoils no later one', onLinux, async (t) => {
  const start = spawn(process.execPath, SETUP, await newProject(t, 'echo process $$; exec sleep 60'));
  let said = '';
  while (!/process \d+\n/.test(said)) said += (await once(start.stdout!, 'data'))[0];
  start.kill();
  await once(start, 'exit');
  const installation = Number(/process (\d+)/.exec(said)![1]);
  assert.throws(() => process.kill(installation, 0), { code: 'ESRCH' });
});
