import { SettingsStores } from '../../../src/main/settings/stores.ts';

// Saves as fast as it can, until it is killed.
const stores = new SettingsStores(undefined);
const { settings } = await stores.loadSettings();
for (let count = 0; ; count++) {
  settings.editorWidth = 801 + (settings.editorWidth % 100);
  settings.showSplash = !settings.showSplash;
  await stores.saveSettings(settings);
  if (count === 0) process.stdout.write('saving');
}
