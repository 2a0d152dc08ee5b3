import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { copyFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { test } from 'node:test';

test('a first start without a network says so, however deep the project lies', {
  skip: process.platform === 'win32',
}, async (t) => {
  const root = await mkdtemp(join(tmpdir(), 'marrowleaf-setup-'));
  t.after(() => rm(root, { recursive: true }));
  const folder = join(root, ...Array<string>(6).fill('a folder of many letters'));
  await mkdir(folder, { recursive: true });
  await copyFile('package-lock.json', join(folder, 'package-lock.json'));
  await writeFile(join(folder, 'npm'), '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  const { status, stderr } = spawnSync(process.execPath, [resolve('scripts/setup.js'), 'start.ts'], {
    cwd: folder,
    env: { ...process.env, PATH: `${folder}:${process.env.PATH}` },
    encoding: 'utf8',
    timeout: 10_000,
  });
  assert.equal(status, 1);
  assert.match(stderr, /Is this computer online\?/);
});
