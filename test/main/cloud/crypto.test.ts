import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  cloudName,
  createKeyFile,
  fileKeys,
  type KeyFile,
  openWithPassword,
  openWithRecoveryKey,
  rewrapPassword,
  rewrapRecovery,
  seal,
  unseal,
} from '../../../src/main/cloud/crypto/index.ts';
import { newRecoveryKey, parseRecoveryKey } from '../../../src/main/cloud/crypto/recoveryKey.ts';

const params = { N: 2 ** 10, r: 8, p: 1 };

test('a recovery key opens the library however people copy it, and nothing like it does', async () => {
  const { keyFile, dataKey, recoveryKey } = await createKeyFile('a password', { params });
  assert.match(recoveryKey, /^([0-9A-HJKMNP-TV-Z]{4}-){7}[0-9A-HJKMNP-TV-Z]{4}$/);
  const forms = [recoveryKey.toLowerCase(), recoveryKey.replaceAll('-', ' '), recoveryKey.replaceAll('-', '')];
  const mistaken = recoveryKey.replaceAll('0', 'O').replace('1', 'l').replaceAll('1', 'I');
  for (const typed of [...forms, mistaken]) assert.deepEqual(openWithRecoveryKey(keyFile, typed), dataKey);
  const wrong = [recoveryKey.slice(1), `${recoveryKey}0`, `U${recoveryKey.slice(1)}`, '', newRecoveryKey().text];
  for (const typed of wrong) assert.throws(() => openWithRecoveryKey(keyFile, typed), { code: 'WRONG_RECOVERY_KEY' });
  const { text, bytes } = newRecoveryKey();
  assert.deepEqual(parseRecoveryKey(text), bytes);
});

test('a new password or recovery key changes nothing else of the key file', async () => {
  const { keyFile, dataKey, recoveryKey } = await createKeyFile('a password', { params });
  const repassed = await rewrapPassword(keyFile, dataKey, 'another', params);
  assert.deepEqual(await openWithPassword(repassed, 'another'), dataKey);
  await assert.rejects(openWithPassword(repassed, 'a password'), { code: 'WRONG_PASSWORD' });
  assert.deepEqual(openWithRecoveryKey(repassed, recoveryKey), dataKey);
  const renewed = rewrapRecovery(repassed, dataKey);
  assert.deepEqual(await openWithPassword(renewed.keyFile, 'another'), dataKey);
  assert.throws(() => openWithRecoveryKey(renewed.keyFile, recoveryKey), { code: 'WRONG_RECOVERY_KEY' });
  assert.deepEqual(Object.keys(renewed.keyFile), Object.keys(keyFile));
});

test('a key file cannot ask for more memory than the computer has', async () => {
  const { keyFile } = await createKeyFile('a password', { params });
  for (const cost of [{ N: 2 ** 24 }, { r: 64 }, { p: 1000 }, { N: 1.5 }, { N: '16' }]) {
    const costly = { ...keyFile, kdf: { ...keyFile.kdf, ...cost } } as KeyFile;
    await assert.rejects(openWithPassword(costly, 'a password'), { code: 'BAD_KEYS' });
  }
});

test('a sealed file opens under its own name alone', async () => {
  const { dataKey } = await createKeyFile('a password', { params });
  const keys = fileKeys(dataKey);
  const name = cloudName(keys, 'o', 'x');
  assert.match(name, /^o_[0-9a-f]{40}$/);
  const empty = seal(keys, Buffer.alloc(0), name, { compress: false });
  assert.equal(empty.length, 33);
  assert.equal(unseal(keys, empty, name).length, 0);
  const sealed = seal(keys, Buffer.from('The sea.'), name);
  sealed[4]! |= 0b1010; // flags of later versions
  assert.equal(unseal(keys, sealed, name).toString(), 'The sea.');
  assert.throws(() => unseal(keys, sealed, cloudName(keys, 'o', 'y')));
  for (const foreign of [empty.subarray(1), Buffer.from('PK'.repeat(40))])
    assert.throws(() => unseal(keys, foreign, name), { code: 'BAD_FILE' });
});
