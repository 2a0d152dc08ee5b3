import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { cancelDialogs, showDialog } from '../../src/shell/dialogs.ts';

const onLinux = { skip: process.platform !== 'linux' };

test('a dialog that nobody answers ends with the program, as if it was cancelled', onLinux, async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-dialog-'));
  const { PATH } = process.env;
  t.after(async () => {
    process.env.PATH = PATH;
    await rm(folder, { recursive: true });
  });
  await writeFile(join(folder, 'zenity'), `#!/bin/sh\ntouch "${folder}/open"\nexec sleep 60\n`, { mode: 0o755 });
  process.env.PATH = `${folder}:${PATH}`;
  const answer = showDialog({ kind: 'open', title: 'Choose a cover image' });
  while (!existsSync(join(folder, 'open'))) await sleep(10);
  cancelDialogs();
  assert.deepEqual(await answer, []);
});
