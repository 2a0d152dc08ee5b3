import type { ComponentType } from 'react';
import { later } from '../app/later.ts';
import { DetectorsTab } from './DetectorsTab.tsx';
import { GeneralTab } from './GeneralTab.tsx';
import { ProvidersTab } from './ProvidersTab.tsx';
import { SecurityTab } from './SecurityTab.tsx';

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

/** What each tab shows. What is large is fetched by `later`. A tab without a body is not offered. */
export const tabBodies: Partial<Record<SettingsTabId, ComponentType>> = {
  general: GeneralTab,
  ai: ProvidersTab,
  detectors: DetectorsTab,
  fonts: later(async () => (await import('./FontsTab.tsx')).FontsTab),
  security: SecurityTab,
  offline: later(async () => (await import('./OfflineSettingsTab.tsx')).OfflineSettingsTab),
  about: later(async () => (await import('../about/AboutBox.tsx')).AboutBox),
  cloud: later(async () => (await import('../cloud/CloudSettingsTab.tsx')).CloudSettingsTab),
  updates: later(async () => (await import('./UpdatesTab.tsx')).UpdatesTab),
};
