import type { Settings, SettingsBundle, SettingsChange } from '../../shared/settings/types.ts';
import { DETECTORS } from '../ai/detectors.ts';
import { EDITOR_CHECKS } from '../ai/editorChecks.ts';
import { PROVIDERS } from '../ai/providers.ts';
import { TONES } from '../ai/tones.ts';
import { appInfo } from '../app/info.ts';
import type { Program } from '../app/program.ts';
import { computerFile, configDirFor, documentsDir, settingsPath } from './paths.ts';
import { DETECTOR_IDS, PROVIDER_IDS } from './record.ts';

const choices = <Id extends string>(list: readonly { id: Id; label: string }[]) =>
  list.map(({ id, label }) => ({ id, label }));

/** What the window gets of the settings: all but cloud sync's own and the keys of other accounts. */
export function publicSettings(program: Program): SettingsBundle {
  const { cloud, lockedKeys, ...settings } = program.settings;
  return {
    settings,
    settingsFile: settingsPath(settings.libraryPath),
    configDir: configDirFor(settings.libraryPath),
    computerFile: computerFile(),
    documentsDir: documentsDir(),
    providers: PROVIDERS,
    providerIds: PROVIDER_IDS,
    detectors: DETECTORS,
    detectorIds: DETECTOR_IDS,
    editorChecks: choices(EDITOR_CHECKS),
    tones: choices(TONES),
    encryption: program.stores.hasProtection,
    app: appInfo(program),
    warning: program.warning,
  };
}

/** What other operations change, and the window's copy does not. */
const OWNED = [
  'customFonts',
  'updates',
  'privacyNotice',
  'cloud',
  'offlineMode',
  'libraryPath',
  'lockedKeys',
] as const satisfies (keyof Settings)[];

/** Takes over what the window sends, key by key; providers and detectors one by one. */
export function applyChange(settings: Settings, change: SettingsChange): void {
  const next = { ...change } as Partial<Settings>;
  for (const key of OWNED) delete next[key];
  const known = (id: unknown) => PROVIDER_IDS.find((provider) => provider === id);
  const provider = known(next.defaultProvider) ?? known(next.rephraseProvider);
  if (provider) next.defaultProvider = next.rephraseProvider = provider;
  Object.assign(settings, next, {
    providers: { ...settings.providers, ...next.providers },
    detectors: { ...settings.detectors, ...next.detectors },
  });
}
