/** What may leave this computer. Both processes hold to it. */
export const OFFLINE_MODES = [
  {
    id: 'normal',
    label: 'Everything on',
    desc: 'AI features and cloud sync work as you have set them up.',
  },
  {
    id: 'noai',
    label: 'No AI',
    desc: 'All AI features are off, so nothing is sent to AI services. Cloud sync works as usual.',
  },
  {
    id: 'nocloud',
    label: 'No cloud sync',
    desc: 'Cloud sync is paused or off, so nothing is sent to Google Drive. AI features work as usual.',
  },
  {
    id: 'offline',
    label: 'Offline',
    desc: 'No AI features and no cloud sync: your book content stays on this computer.',
  },
] as const;

export type OfflineMode = (typeof OFFLINE_MODES)[number]['id'];

/** Anything but the exact id of a mode counts as "normal". */
export const offlineMode = (value: unknown): OfflineMode =>
  OFFLINE_MODES.find(({ id }) => id === value)?.id ?? 'normal';

export const aiAllowed = (value: unknown): boolean => !['noai', 'offline'].includes(offlineMode(value));

export const cloudAllowed = (value: unknown): boolean => !['nocloud', 'offline'].includes(offlineMode(value));
