import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { test } from 'node:test';

test('the date of a draft has Latin letters on every computer', () => {
  const cases = [
    ['de_DE', 'en', '1. Februar 2027'],
    ['ja_JP', 'fr', '1 février 2027'],
    ['ar_EG', 'he', 'February 1, 2027'],
  ] as const;
  const module = join(import.meta.dirname, '../../../src/shared/pdf/draftDate.ts');
  for (const [computer, book, expected] of cases) {
    const script = `
      import(process.argv[1]).then(({ draftDate }) => console.log(draftDate(process.argv[2], new Date(2027, 1, 1))))`;
    const env = { ...process.env, LC_ALL: `${computer}.UTF-8` };
    const said = execFileSync(process.execPath, ['-e', script, module, book], { encoding: 'utf8', env });
    assert.equal(said.trim(), expected);
  }
});
