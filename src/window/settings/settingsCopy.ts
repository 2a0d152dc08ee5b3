import { isConfigured } from '../../shared/ai/detectors.ts';
import type { DetectorId, ProviderId } from '../../shared/ai/types.ts';
import type {
  DetectorSettings,
  ProviderSettings,
  SettingsBundle,
  SettingsChange,
  WindowSettings,
} from '../../shared/settings/types.ts';
import { IpcError, messageOf } from '../app/request.ts';
import type { Toast } from '../kit/toast.ts';
import { Viewed } from '../kit/viewed.ts';

export interface SettingsView {
  settings: WindowSettings;
  isChanged: boolean;
  isSaving: boolean;
}

interface SettingsTools {
  saveSettings: (changes: SettingsChange) => Promise<unknown>;
  toast: Toast;
}

/** The members of a record that are not the same in another one. */
const changedIn = <Value extends object>(value: Value, before: Value): Partial<Value> =>
  Object.fromEntries(
    Object.entries(value).filter(([key, now]) => JSON.stringify(now) !== JSON.stringify(before[key as keyof Value])),
  ) as Partial<Value>;

/** The settings as the writer changes them in the dialog. None is in force before they are saved. */
export class SettingsCopy extends Viewed<SettingsView> {
  #opening: WindowSettings;
  readonly #stored: WindowSettings;
  readonly #detectorIds: readonly DetectorId[];
  readonly #tools: SettingsTools;

  constructor({ settings, detectorIds }: Pick<SettingsBundle, 'settings' | 'detectorIds'>, tools: SettingsTools) {
    super({ settings: structuredClone(settings), isChanged: false, isSaving: false });
    this.#opening = structuredClone(settings);
    this.#stored = this.#opening;
    this.#detectorIds = detectorIds;
    this.#tools = tools;
  }

  readonly set = (changes: Partial<WindowSettings>): void => {
    // In the order of the opening's keys, so that a value that is changed back counts as unchanged.
    const settings = { ...this.getView().settings, ...changes };
    this.show({ settings, isChanged: JSON.stringify(settings) !== JSON.stringify(this.#opening) });
  };

  setProvider(id: ProviderId, changes: Partial<ProviderSettings>): void {
    const { providers } = this.getView().settings;
    this.set({ providers: { ...providers, [id]: { ...providers[id], ...changes } } });
  }

  /** The model that a test of the key chose: nothing that the writer would miss when the dialog closes without saving. */
  fillInModel(id: ProviderId, model: string): void {
    const { providers } = this.#opening;
    this.#opening = { ...this.#opening, providers: { ...providers, [id]: { ...providers[id], model } } };
    this.setProvider(id, { model });
  }

  setDetector(id: DetectorId, changes: Partial<DetectorSettings>): void {
    const { detectors } = this.getView().settings;
    this.set({ detectors: { ...detectors, [id]: { ...detectors[id], ...changes } } });
  }

  /** Answers whether the dialog is done. */
  async save(): Promise<boolean> {
    this.show({ isSaving: true });
    try {
      await this.#tools.saveSettings(this.#toSave());
      this.#tools.toast('Settings saved.', { kind: 'success' });
      return true;
    } catch (error) {
      // They are in force all the same; only the file does not have them.
      const isInForce = error instanceof IpcError && error.code === 'NOT_SAVED';
      this.#tools.toast(messageOf(error), { kind: 'error', ...(isInForce && { timeout: 0 }) });
      this.show({ isSaving: false });
      return isInForce;
    }
  }

  /** Only what is another value here: the rest may have been stored anew since the dialog opened. */
  #toSave(): SettingsChange {
    const { providers, detectors, ...settings } = { ...this.getView().settings, aiDetector: this.#usableDetector() };
    return {
      ...changedIn<Partial<WindowSettings>>(settings, this.#stored),
      providers: changedIn(providers, this.#stored.providers),
      detectors: changedIn(detectors, this.#stored.detectors),
    };
  }

  /** The chosen detector, or the first one that is set up where that one is not. */
  #usableDetector(): DetectorId {
    const { aiDetector, detectors } = this.getView().settings;
    const configured = this.#detectorIds.filter((id) => isConfigured(id, detectors[id]));
    return configured.includes(aiDetector) ? aiDetector : (configured[0] ?? aiDetector);
  }
}
