import type { ComponentType } from 'react';
import { GeneralTab } from './GeneralTab.tsx';

/** The tabs of the Settings dialog in their order. */
export const SETTINGS_TABS = [
  { id: 'general', label: 'General' },
  { id: 'ai', label: 'AI providers' },
  { id: 'detectors', label: 'AI detectors' },
  { id: 'fonts', label: 'Fonts' },
  { id: 'security', label: 'Security & keys' },
  { id: 'offline', label: 'Offline mode' },
  { id: 'cloud', label: 'Cloud sync' },
  { id: 'updates', label: 'Updates' },
  { id: 'about', label: 'About' },
] as const;

export type SettingsTabId = (typeof SETTINGS_TABS)[number]['id'];

/** What each tab shows, fetched by `later` when it is first shown. A tab without a body is not offered. */
export const tabBodies: Partial<Record<SettingsTabId, ComponentType>> = {
  general: GeneralTab,
};
