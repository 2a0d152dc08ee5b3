import type { DetectorId, DetectorInfo, EditorCheckId, ProviderId, ProviderInfo } from '../ai/types.ts';
import type { AppInfo } from '../app/types.ts';
import type { Choice } from '../book/types.ts';
import type { CloudSettings } from '../cloud/types.ts';
import type { ExportFormat } from '../export/types.ts';
import type { OfflineMode } from '../offline.ts';
import type { CustomFont } from '../pdf/types.ts';
import type { CustomColors } from '../themes/index.ts';
import type { UpdateState } from '../update/types.ts';

export interface ProviderSettings {
  apiKey: string;
  /** Empty for the provider's own choice. */
  model: string;
}

export interface DetectorSettings {
  apiKey: string;
  model?: string;
  email?: string;
  sandbox?: boolean;
}

/** The main window's place when it is not maximized. */
export interface WindowPlace {
  width: number;
  height: number;
  x?: number | null;
  y?: number | null;
  maximized: boolean;
}

/** What belongs to this computer, whichever bookshelf is open. */
export interface ComputerChoices {
  window: WindowPlace;
  updates: UpdateState;
  updateFrequency: 'startup' | 'daily' | 'weekly' | 'monthly' | 'never';
  updateServer: 'auto' | 'eu' | 'us';
  updateFallback: 'ask' | 'us' | 'never';
  /** The version of the privacy policy whose notice was read. */
  privacyNotice: string;
  showSplash: boolean;
  offlineMode: OfflineMode;
}

/** Every setting. All but the computer's choices travel with the bookshelf. */
export interface Settings extends ComputerChoices {
  /** The open bookshelf. */
  libraryPath: string;
  /** From the first edit of a run of edits until the editor saves. */
  autosaveSeconds: number;
  smartQuotes: boolean;
  paragraphStyle: 'indented' | 'spaced';
  editorFontSize: number;
  editorWidth: number;
  encryptApiKeys: boolean;
  apiTimeoutSeconds: number;
  lastExportDir: string;
  lastExportFormat: ExportFormat;
  defaultProvider: ProviderId;
  /** Always the default provider; readers of older files look here. */
  rephraseProvider: ProviderId;
  rephraseTone: string;
  indentFirstParagraph: boolean;
  indentAfterBreak: boolean;
  spellAsYouType: boolean;
  hideAiEditor: boolean;
  hideAiDetection: boolean;
  hideRephrase: boolean;
  hideAiToolsBar: boolean;
  hideAiDetectionBar: boolean;
  /** A colour scheme's id, or "custom". */
  colorScheme: string;
  customColors: CustomColors;
  providers: Record<ProviderId, ProviderSettings>;
  detectors: Record<DetectorId, DetectorSettings>;
  aiDetector: DetectorId;
  aiDetectScope: 'selection' | 'chapter';
  editorChecks: EditorCheckId[];
  editorScope: 'selection' | 'chapter';
  pdfRevealAfterExport: 'ask' | 'always' | 'never';
  exportSceneBreaks: 'standard' | 'escaped';
  exportBanner: boolean;
  /** The id of a document page size. */
  exportDocPage: string;
  customFonts: CustomFont[];
  cloud: CloudSettings;
  /** Keys that another computer or account saved with this bookshelf, still sealed; kept for it, never used here. */
  lockedKeys: Record<string, string[]>;
}

/** The settings as the window holds them, API keys included. */
export type WindowSettings = Omit<Settings, 'cloud' | 'lockedKeys'>;

/** What the window sends to save; what other operations own in it is ignored. */
export type SettingsChange = Omit<Partial<WindowSettings>, 'providers' | 'detectors'> & {
  providers?: Partial<Record<ProviderId, ProviderSettings>>;
  detectors?: Partial<Record<DetectorId, DetectorSettings>>;
};

export interface SettingsBundle {
  settings: WindowSettings;
  /** Full paths of the files and folders that hold the settings. */
  settingsFile: string;
  configDir: string;
  computerFile: string;
  documentsDir: string;
  providers: Record<ProviderId, ProviderInfo>;
  providerIds: ProviderId[];
  detectors: Record<DetectorId, DetectorInfo>;
  detectorIds: DetectorId[];
  editorChecks: Choice<EditorCheckId>[];
  tones: Choice[];
  /** Whether the system can protect secrets. */
  encryption: boolean;
  app: AppInfo;
  /** What went wrong with the settings at the start or at the last change of bookshelf. */
  warning: string | null;
}

/** A folder judged as a possible bookshelf against the open one. */
export interface ShelfInfo {
  path: string;
  exists: boolean;
  hasSettings: boolean;
  /** How many book folders it holds directly. */
  books: number;
  current: boolean;
  isBook: boolean;
  /** It lies inside the open bookshelf, which has books of its own or finds none there. */
  inside: boolean;
  /** It holds the open bookshelf. */
  contains: boolean;
  /** It is a bookshelf's settings folder. */
  isConfig: boolean;
  configDir: string;
}

export type SwitchedShelf = SettingsBundle & {
  /** Another bookshelf was opened: whether it had no settings yet. */
  created?: boolean;
};

export interface LibraryCopy {
  copied: number;
  archive: boolean;
  /** Folders that the target had already. */
  skipped: string[];
  failed: { name: string; message: string }[];
}

/** API keys by "provider.<id>" and "detector.<id>". */
export type ApiKeyMap = Record<string, { apiKey: string; email?: string; model?: string }>;

export interface KeysExport {
  canceled?: undefined;
  file: string;
  count: number;
}

export interface RestoredKeys {
  canceled?: undefined;
  keys: ApiKeyMap;
}
