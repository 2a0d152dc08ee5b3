import assert from 'node:assert/strict';
import { createDecipheriv, scryptSync } from 'node:crypto';
import { test } from 'node:test';
import { collectKeys, decryptBackup, encryptBackup } from '../../../src/main/settings/keyBackup.ts';
import { defaultSettings } from '../../../src/main/settings/record.ts';

const settings = defaultSettings();
settings.providers.openai = { apiKey: 'a key', model: '' };
settings.detectors.copyleaks = { apiKey: 'another', email: 'writer@example.org', sandbox: false };
const keys = collectKeys(settings);

test('a key backup opens with its passphrase, here and by its published recipe', async () => {
  assert.deepEqual(keys, {
    'provider.openai': { apiKey: 'a key', model: '' },
    'detector.copyleaks': { apiKey: 'another', email: 'writer@example.org', model: '' },
  });
  const text = await encryptBackup(keys, 'pässphrase');
  assert.deepEqual(await decryptBackup(text, 'pässphrase'), keys);
  const { N, r, p, salt, iv, tag, data } = JSON.parse(text);
  const bytes = (value: string) => Buffer.from(value, 'base64');
  const key = scryptSync('pässphrase', bytes(salt), 32, { N, r, p, maxmem: 2 ** 26 });
  const decipher = createDecipheriv('aes-256-gcm', key, bytes(iv)).setAuthTag(bytes(tag));
  assert.equal(decipher.update(bytes(data), undefined, 'utf8') + decipher.final('utf8'), JSON.stringify(keys));
});

test('a wrong passphrase, a changed byte and other files are told apart', async () => {
  const file = JSON.parse(await encryptBackup(keys, 'passphrase'));
  const open = (changes: object, passphrase = 'passphrase') =>
    decryptBackup(JSON.stringify({ ...file, ...changes }), passphrase);
  const flipped = (value: string) => (value.startsWith('A') ? 'B' : 'A') + value.slice(1);
  const damaged = /^Error: Wrong passphrase, or the backup file is damaged\.$/;
  await assert.rejects(open({}, 'another'), damaged);
  await assert.rejects(open({ data: flipped(file.data) }), damaged);
  await assert.rejects(open({ tag: flipped(file.tag) }), damaged);
  for (const changes of [{ N: 2 ** 20 }, { p: 64 }, { tag: `!${file.tag.slice(1)}` }, { salt: '' }])
    await assert.rejects(open(changes), damaged);
  await assert.rejects(open({ format: 'x' }), /This is not a key backup file\./);
  await assert.rejects(decryptBackup('not JSON', ''), /This is not a key backup file\./);
});
