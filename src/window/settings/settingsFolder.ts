import type { SettingsBundle } from '../../shared/settings/types.ts';

/** Where the bookshelf's settings and its fonts lie. */
export const settingsFolder = ({ configDir, settingsFile }: SettingsBundle): string =>
  configDir || settingsFile.replace(/[\\/][^\\/]*$/, '');

export function fontsFolder(bundle: SettingsBundle): string {
  const folder = settingsFolder(bundle);
  return `${folder}${folder.includes('/') ? '/' : '\\'}fonts`;
}
