import assert from 'node:assert/strict';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { refusalOf } from '../../src/main/fileRefusal.ts';
import { writeFileAtomic } from '../../src/main/textFile/index.ts';

test('a file that cannot be made tells of the folders that Windows guards, on Windows alone', async (t) => {
  const failure = await writeFileAtomic(join(tmpdir(), 'no such folder', 'One.md'), '').catch((error) => error);
  const platform = Object.getOwnPropertyDescriptor(process, 'platform')!;
  t.after(() => Object.defineProperty(process, 'platform', platform));
  const saysOn = (value: string) => {
    Object.defineProperty(process, 'platform', { ...platform, value });
    return refusalOf(failure);
  };
  assert.equal(saysOn('linux'), '"One.md" could not be found.');
  assert.match(`${saysOn('win32')}`, /^"One\.md" cannot be written\. .* Controlled folder access\.$/);
});
