import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { forbiddingPolicy } from '../../src/shell/policies.ts';

test('a browser that its administrator keeps from taking orders is told from others', {
  skip: process.platform === 'win32', // which keeps policies where only an administrator can write
}, async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'marrowleaf-policies-'));
  t.after(() => rm(folder, { recursive: true }));
  await writeFile(join(folder, 'broken.json'), '{');
  const cases: [rules: object, found: string | undefined][] = [
    [{ HomepageLocation: 'https://example.org' }, undefined],
    [{ RemoteDebuggingAllowed: true, DeveloperToolsAvailability: 1 }, undefined],
    [{ RemoteDebuggingAllowed: false }, 'RemoteDebuggingAllowed'],
    [{ DeveloperToolsAvailability: 2 }, 'DeveloperToolsAvailability'],
  ];
  for (const [rules, found] of cases) {
    await writeFile(join(folder, 'rules.json'), JSON.stringify(rules));
    assert.equal(forbiddingPolicy(folder), found);
  }
  assert.equal(forbiddingPolicy(join(folder, 'none')), undefined);
});
