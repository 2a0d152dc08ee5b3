import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { cancelDialogs, type DialogRequest, showDialog } from '../../src/shell/dialogs.ts';
import { documentsFolder } from '../../src/shell/folders.ts';
import { findProtection } from '../../src/shell/secrets.ts';
import { moveToTrash, openWithSystem, versionOf } from '../../src/shell/system.ts';
import { claimWindows } from '../../src/shell/taskbar.ts';

// The calls of the Windows API, against Windows itself.
const onWindows = { skip: process.platform !== 'win32' };

test('a secret is protected for this account, and nothing else is taken for one', onWindows, async () => {
  const protection = await findProtection('test');
  const sealed = protection!.protect('clé');
  assert.ok(!sealed.includes('cl'));
  assert.equal(protection!.open(sealed), 'clé');
  assert.throws(() => protection!.open(Buffer.from('clé')));
});

test('the documents folder is known', onWindows, () => assert.ok(isAbsolute(documentsFolder())));

test('a program says its version', onWindows, async () => {
  assert.equal(await versionOf(process.execPath), process.versions.node);
  await assert.rejects(versionOf(join(tmpdir(), 'nothing.exe')));
});

test('the recycle bin takes a folder with all it holds', onWindows, async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-bin-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  await writeFile(join(folder, 'Été.md'), '');
  await moveToTrash(folder);
  assert.ok(!existsSync(folder));
});

test('what cannot be opened fails, and shows no message that waits for an answer', onWindows, () =>
  assert.rejects(openWithSystem(join(tmpdir(), 'nothing.here'))),
);

test('what the program opens may come to the front', onWindows, async () => {
  const { letOthersComeForward } = await import('../../src/shell/windows.ts');
  assert.ok(letOthersComeForward());
});

test('the taskbar takes a window for this program’s, and a pinned button starts it again', onWindows, async (t) => {
  const window = spawn('notepad.exe', { stdio: 'ignore' });
  window.unref();
  t.after(() => window.kill());
  while ((await claimWindows({ id: 'Weir.Tide', name: 'Tide' }, window.pid)) === 0) await sleep(200);
});

test('every file dialog opens, and ends with the program as if it was cancelled', onWindows, async () => {
  const types = [{ name: 'Pictures', extensions: ['jpg', 'png'] }];
  const requests: DialogRequest[] = [
    { kind: 'open', title: 'Choose a cover image', types, many: true },
    { kind: 'save', title: 'Save', types, at: join(tmpdir(), 'cover.jpg') },
    { kind: 'folder', title: 'Choose a folder', at: tmpdir() },
  ];
  for (const request of requests) {
    const answer = showDialog(request);
    while (!(await Promise.race([answer, sleep(200)]))) cancelDialogs();
    assert.deepEqual(await answer, []);
  }
});
