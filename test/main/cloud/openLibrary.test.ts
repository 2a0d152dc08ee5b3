import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { test } from 'node:test';
import { cloudName, createKeyFile, fileKeys, seal, sha256 } from '../../../src/main/cloud/crypto/index.ts';
import { LIBRARY } from '../../../src/main/cloud/crypto/labels.ts';

// The writer's books open without this program: by a script that shares no line with it.

const python = process.platform === 'win32' ? 'python' : 'python3';
const hasPython = spawnSync(python, ['-c', 'import cryptography']).status === 0;

test('another program opens the library by its documented format, and refuses a changed byte', {
  skip: !hasPython && "needs Python's cryptography",
}, async () => {
  const password = 'ein Füllfederhalter';
  const { keyFile, dataKey, recoveryKey } = await createKeyFile(password, { params: { N: 2 ** 14, r: 8, p: 1 } });
  const text = Buffer.from('# One\n\n“The sea,” she said – ‘again.’\n'.repeat(20));
  const id = sha256(text);
  const keys = fileKeys(dataKey);
  const name = cloudName(keys, 'o', id);
  const sealed = seal(keys, text, name);

  const open = (secret: object, change: { file?: Buffer; keyFile?: object } = {}) => {
    const file = { kind: 'o', id, sealed: (change.file ?? sealed).toString('base64') };
    const order = { label: LIBRARY, keyFile: JSON.stringify(change.keyFile ?? keyFile), file, ...secret };
    const script = join(import.meta.dirname, 'openLibrary.py');
    return spawnSync(python, [script], { input: JSON.stringify(order) });
  };
  for (const secret of [{ password: password.normalize('NFD') }, { recoveryKey }]) {
    const { stdout, stderr } = open(secret);
    assert.equal(stdout.toString(), `${name}\n${text}`, stderr.toString());
  }
  const plain = open({ recoveryKey }, { file: seal(keys, text, name, { compress: false }) });
  assert.equal(plain.stdout.toString(), `${name}\n${text}`);

  const changed = (bytes: Buffer, at: number) =>
    Buffer.from(bytes.map((byte, place) => (place === at ? byte ^ 1 : byte)));
  const refused = open({ recoveryKey }, { file: changed(sealed, 100) });
  assert.notEqual(refused.status, 0);
  assert.equal(refused.stdout.length, 0);
  const ct = changed(Buffer.from(keyFile.password.ct, 'base64'), 20).toString('base64');
  assert.notEqual(open({ password }, { keyFile: { ...keyFile, password: { ...keyFile.password, ct } } }).status, 0);
  assert.notEqual(open({ password: 'ein Bleistift' }).status, 0);
});
