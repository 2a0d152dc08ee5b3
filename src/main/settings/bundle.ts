import type { Settings, SettingsBundle, SettingsChange } from '../../shared/settings/types.ts';
import { DETECTORS } from '../ai/detectors/table.ts';
import { EDITOR_CHECKS } from '../ai/editor/checks.ts';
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
const OWNED: (keyof Settings)[] = [
  'customFonts',
  'updates',
  'privacyNotice',
  'cloud',
  'offlineMode',
  'libraryPath',
  'lastExportDir',
  'lockedKeys',
];

/** Takes over what the window sends, key by key; providers and detectors one by one. */
export function applyChange(settings: Settings, change: SettingsChange): void {
  const isOpen = (key: string) => Object.hasOwn(settings, key) && !OWNED.includes(key as keyof Settings);
  const { defaultProvider, rephraseProvider, providers, detectors, ...next } = Object.fromEntries(
    Object.entries(change).filter(([key]) => isOpen(key)),
  ) as SettingsChange;
  // Some callers know only one of the two names that the provider has.
  const provider = [defaultProvider, rephraseProvider].find((id) => id && PROVIDER_IDS.includes(id));
  Object.assign(settings, next, provider && { defaultProvider: provider, rephraseProvider: provider });
  settings.providers = { ...settings.providers, ...providers };
  settings.detectors = { ...settings.detectors, ...detectors };
}
