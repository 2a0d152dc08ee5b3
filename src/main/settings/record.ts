import type { DetectorId, ProviderId } from '../../shared/ai/types.ts';
import type { CloudSettings } from '../../shared/cloud/types.ts';
import type { ComputerChoices, DetectorSettings, Settings, WindowPlace } from '../../shared/settings/types.ts';
import { CUSTOM_DEFAULT } from '../../shared/themes/index.ts';
import type { UpdateState } from '../../shared/update/types.ts';
import { DETECTORS } from '../ai/detectors/table.ts';
import { EDITOR_CHECKS } from '../ai/editor/checks.ts';
import { PROVIDERS } from '../ai/providers.ts';
import { defaultBookshelf } from './paths.ts';

export const PROVIDER_IDS = Object.keys(PROVIDERS) as ProviderId[];
export const DETECTOR_IDS = Object.keys(DETECTORS) as DetectorId[];
export const EDITOR_CHECK_IDS = EDITOR_CHECKS.map(({ id }) => id);

const defaultWindow = (): WindowPlace => ({ width: 1440, height: 920, x: null, y: null, maximized: false });

export const noUpdates = (): UpdateState => ({
  firstRun: '',
  lastSuccess: '',
  lastStaleNotice: '',
  lastCheck: '',
  lastResult: '',
  lastRunVersion: '',
});

const noCloud = (): CloudSettings => ({
  enabled: false,
  email: '',
  keyMode: 'remember',
  deviceName: '',
  token: '',
  dataKey: '',
  libraryId: '',
});

export const defaultDetectors = (): Record<DetectorId, DetectorSettings> => ({
  pangram: { apiKey: '', model: 'pangram-4' },
  originality: { apiKey: '', model: '' },
  gptzero: { apiKey: '' },
  copyleaks: { apiKey: '', email: '', sandbox: false },
});

export const defaultChoices = (): ComputerChoices => ({
  window: defaultWindow(),
  updates: noUpdates(),
  updateFrequency: 'startup',
  updateServer: 'auto',
  updateFallback: 'ask',
  privacyNotice: '',
  showSplash: true,
  offlineMode: 'normal',
});

/** The settings that stay with this computer, whichever bookshelf is open. */
const COMPUTER_KEYS = Object.keys(defaultChoices()) as (keyof ComputerChoices)[];

/** A record of its own at every call, down to the last part. */
export const defaultSettings = (): Settings => ({
  ...defaultChoices(),
  libraryPath: defaultBookshelf(),
  autosaveSeconds: 5,
  smartQuotes: true,
  paragraphStyle: 'indented',
  editorFontSize: 19,
  editorWidth: 720,
  encryptApiKeys: true,
  apiTimeoutSeconds: 90,
  lastExportDir: '',
  lastExportFormat: 'docx',
  defaultProvider: 'anthropic',
  rephraseProvider: 'anthropic',
  rephraseTone: 'match',
  indentFirstParagraph: false,
  indentAfterBreak: false,
  spellAsYouType: true,
  hideAiEditor: false,
  hideAiDetection: false,
  hideRephrase: false,
  hideAiToolsBar: false,
  hideAiDetectionBar: false,
  colorScheme: 'marrowleaf',
  customColors: { ...CUSTOM_DEFAULT },
  providers: Object.fromEntries(PROVIDER_IDS.map((id) => [id, { apiKey: '', model: '' }])) as Settings['providers'],
  detectors: defaultDetectors(),
  aiDetector: 'pangram',
  aiDetectScope: 'chapter',
  editorChecks: EDITOR_CHECK_IDS.filter((id) => id !== 'general' && id !== 'characters'),
  editorScope: 'chapter',
  pdfRevealAfterExport: 'ask',
  exportSceneBreaks: 'standard',
  exportBanner: true,
  exportDocPage: 'letter',
  customFonts: [],
  cloud: noCloud(),
  lockedKeys: {},
});

/** This computer's part of a record. */
export const computerPart = (settings: Settings): Partial<ComputerChoices> =>
  Object.fromEntries(COMPUTER_KEYS.map((key) => [key, settings[key]]));

/** The bookshelf's part: what belongs to this computer is back at its defaults. */
export const shelfPart = (settings: Settings): Settings => ({ ...settings, ...defaultChoices() });
