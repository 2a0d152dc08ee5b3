import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import { SettingsStores } from '../../../src/main/settings/stores.ts';
import { newComputer } from '../computer.ts';
import { killAtWork, killCount } from '../kill.ts';

test('a program killed while it saves leaves whole settings, never defaults', async (t) => {
  newComputer(t);
  for (let round = 0; round < killCount(5); round++) {
    await killAtWork(join(import.meta.dirname, 'savesWithoutEnd.ts'), [], 30);
    const { settings, warning } = await new SettingsStores(undefined).loadSettings();
    assert.equal(warning, null);
    assert.ok(settings.editorWidth > 800, `round ${round}: ${settings.editorWidth}`);
  }
});
