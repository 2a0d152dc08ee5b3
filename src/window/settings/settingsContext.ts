import { createContext, useContext, useSyncExternalStore } from 'react';
import type { KeyTests } from './keyTests.ts';
import type { SettingsCopy, SettingsView } from './settingsCopy.ts';
import type { SettingsTabId } from './tabs.ts';

/** What the dialog gives its tabs. */
interface SettingsDialogContext {
  copy: SettingsCopy;
  tests: KeyTests;
  showTab: (id: SettingsTabId) => void;
  /** The keys stand there to be read, until the writer hides them or the dialog closes. */
  areKeysShown: boolean;
  showKeys: (areShown: boolean) => void;
  /** Ends the dialog without saving; the saved colours are back. It asks nothing. */
  discardAndClose: () => void;
}

export const SettingsContextValue = createContext<SettingsDialogContext | undefined>(undefined);

/** The settings being changed, with what a tab does to them. */
export function useSettingsCopy(): SettingsDialogContext & SettingsView {
  const context = useContext(SettingsContextValue)!;
  return { ...context, ...useSyncExternalStore(context.copy.subscribe, context.copy.getView) };
}

/** The tests of the keys, and what they brought. */
export function useKeyTests() {
  const { tests } = useContext(SettingsContextValue)!;
  return { tests, ...useSyncExternalStore(tests.subscribe, tests.getView) };
}
