import assert from 'node:assert/strict';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { startServices } from '../../../src/main/app/services.ts';
import { userData } from '../../../src/main/settings/paths.ts';
import { SettingsStores } from '../../../src/main/settings/stores.ts';
import { scriptedDesktop } from '../../../src/shell/index.ts';
import { newComputer, protectionOf } from '../computer.ts';

async function services(t: TestContext) {
  newComputer(t);
  const stores = new SettingsStores(protectionOf('me'));
  const started = await startServices({
    version: '1.2.3',
    browser: { product: '', engine: '' },
    desktop: scriptedDesktop(join(userData(), 'desktop'), true),
    stores,
    ...(await stores.loadSettings()),
  });
  t.after(() => started.program.watcher.stop());
  return started;
}

test('the program does not end over unsaved text that is being put aside', async (t) => {
  const { program, answer, written } = await services(t);
  const { id } = await program.library.createBook({ title: 'Tide' });
  const events: string[] = [];
  void answer('chapter:keepVersion', [id, 'one', 'Never saved.', 'unsaved']).then(() => events.push('kept'));
  await written();
  events.push('ended');
  assert.deepEqual(events, ['kept', 'ended']);
});

test('the program ends over questions that nobody waits for any more', { timeout: 60_000 }, async (t) => {
  const { program, written } = await services(t);
  void program.library.serial(() => new Promise(() => {}));
  await written();
});
