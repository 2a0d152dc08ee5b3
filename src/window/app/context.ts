import { createContext, useContext } from 'react';
import type { SettingsBundle, SettingsChange, WindowSettings } from '../../shared/settings/types.ts';

/** What the window shows. A new `tick` makes the same chapter a new request. */
export type AppView =
  | { name: 'shelf' }
  | { name: 'book'; id: string; chapterId?: string | undefined; tick: number }
  /** From a book, it knows the chapter that the writer comes from. */
  | { name: 'characters'; id: string; title: string; open?: string | undefined; chapterId?: string | undefined };

/** What every screen reads of the app root. None of the moves between screens saves anything: save before. */
export interface AppContext {
  /** The settings in force. */
  settings: WindowSettings;
  bundle: SettingsBundle;
  reloadSettings(): Promise<SettingsBundle>;
  /** Saves some or all settings. With the failure "NOT_SAVED" they are in force all the same. */
  saveSettings(changes: SettingsChange): Promise<SettingsBundle>;
  openSettings(tab?: string): void;
  openAbout(): void;
  openReleaseNotes(): void;
  openPrivacy(): void;
  openTerms(): void;
  openBook(id: string, options?: { chapterId?: string | undefined }): void;
  goShelf(): void;
  /** Shows the import dialog for a file, over the bookshelf. */
  importFile(file: string): Promise<void>;
  openCharacters(id: string, options?: { title?: string; open?: string }): void;
}

export const AppContextValue = createContext<AppContext | undefined>(undefined);

export function useApp(): AppContext {
  return useContext(AppContextValue)!;
}
