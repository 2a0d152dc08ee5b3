import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import { startServices } from '../../../src/main/app/services.ts';
import { userData } from '../../../src/main/settings/paths.ts';
import { SettingsStores } from '../../../src/main/settings/stores.ts';
import { scriptedDesktop } from '../../../src/shell/index.ts';
import { newComputer, protectionOf } from '../computer.ts';

test('the program does not end over unsaved text that is being put aside', async (t) => {
  newComputer(t);
  const stores = new SettingsStores(protectionOf('me'));
  const { program, answer, written } = await startServices({
    version: '1.2.3',
    browser: { product: '', engine: '' },
    desktop: scriptedDesktop(join(userData(), 'desktop'), true),
    stores,
    ...(await stores.loadSettings()),
  });
  t.after(() => program.watcher.stop());
  const { id } = await program.library.createBook({ title: 'Tide' });
  const events: string[] = [];
  void answer('chapter:keepVersion', [id, 'one', 'Never saved.', 'unsaved']).then(() => events.push('kept'));
  await written();
  events.push('ended');
  assert.deepEqual(events, ['kept', 'ended']);
});
