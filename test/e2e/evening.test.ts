import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { test } from 'node:test';

/** For a long run by hand: `MINUTES=60 SEED=7`. A seed repeats what everybody decides, though not who comes first. */
const { MINUTES = '0.15', SEED = '1' } = process.env;

test('what a writer types while agents, git and a full disk are at work in the book is in the book or in a copy', async () => {
  const drives = ['unshare', '--user', '--map-root-user', '--mount'];
  const canMount = spawnSync(drives[0]!, [...drives.slice(1), 'mount', '-t', 'tmpfs', 'tmpfs', '/mnt']).status === 0;
  const script = [process.execPath, join(import.meta.dirname, 'evening/evening.ts'), SEED, MINUTES];
  const [command, ...args] = canMount ? [...drives, ...script, 'disk'] : script;
  const [code] = await once(spawn(command!, args, { stdio: 'inherit' }), 'exit');
  assert.equal(code, 0);
});
