import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { SettingsStores } from '../../../src/main/settings/stores.ts';
import { newComputer } from '../computer.ts';

test('a program killed while it saves leaves whole settings, never defaults', async (t) => {
  newComputer(t);
  const rounds = Number(process.env.KILLS) || 5;
  for (let round = 0; round < rounds; round++) {
    const child = spawn(process.execPath, ['test/main/settings/saver.ts']);
    await once(child.stdout, 'data');
    await sleep(30 + Math.random() * 30);
    child.kill('SIGKILL');
    await once(child, 'exit');
    const { settings, warning } = await new SettingsStores(undefined).loadSettings();
    assert.equal(warning, null);
    assert.ok(settings.editorWidth > 800, `round ${round}: ${settings.editorWidth}`);
  }
});
