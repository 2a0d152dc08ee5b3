import assert from 'node:assert/strict';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { cloudSetup } from '../../../src/main/cloud/setup.ts';
import { moveOldSyncState, shelfStateDir } from '../../../src/main/cloud/stateDir.ts';
import { userData } from '../../../src/main/settings/paths.ts';
import { newComputer, readJson } from '../computer.ts';

test('an installed copy takes neither another Google nor another client from its environment', () => {
  const env = {
    MARROWLEAF_GOOGLE_CLIENT_ID: 'other',
    MARROWLEAF_GOOGLE_URL: 'http://127.0.0.1:1',
    MARROWLEAF_CLOUD_IDLE_MS: '0',
    MARROWLEAF_CLOUD_TIMEOUT_MS: '200',
  };
  assert.partialDeepStrictEqual(cloudSetup(env, false), {
    clientId: 'other',
    googleUrl: 'http://127.0.0.1:1',
    idleSyncMs: undefined,
    timeoutMs: 200,
  });
  assert.deepEqual(Object.keys(cloudSetup(env, true)), ['clientId', 'clientSecret']);
  assert.notEqual(cloudSetup(env, true).clientId, 'other');
});

test('the sync state of an older version moves to its bookshelf, but replaces none', async (t) => {
  newComputer(t);
  const old = join(userData(), 'cloud-sync.json');
  await mkdir(join(userData(), 'cloud-base'), { recursive: true });
  await writeFile(old, JSON.stringify({ v: 1, root: '/Books/Mine', deviceId: 'first' }));
  await moveOldSyncState('/Books/Other');
  assert.equal(shelfStateDir('/Books/Mine'), shelfStateDir('/books/MINE'));
  assert.deepEqual((await readdir(shelfStateDir('/Books/Mine'))).sort(), ['cloud-base', 'cloud-sync.json']);
  await writeFile(old, JSON.stringify({ v: 1, root: '/Books/Mine', deviceId: 'second' }));
  await moveOldSyncState('/Books/Other');
  assert.equal((await readJson(join(shelfStateDir('/Books/Mine'), 'cloud-sync.json'))).deviceId, 'first');
});
