import type { AiModel, DetectorId, KeyTest, ModelList, ProviderId } from '../../shared/ai/types.ts';
import type { ipcInvoke } from '../app/request.ts';
import { messageOf } from '../app/request.ts';
import { Viewed } from '../kit/viewed.ts';
import type { SettingsCopy } from './settingsCopy.ts';

/** How the test of a key went, or goes. */
export interface KeyTestState {
  state: 'testing' | 'ok' | 'warn' | 'err';
  message?: string;
}

interface KeyTestsView {
  states: Partial<Record<ProviderId | DetectorId, KeyTestState>>;
  /** What each provider offered when its key was last accepted. */
  models: Partial<Record<ProviderId, AiModel[]>>;
}

/** Asks the services whether they accept the keys as they stand in the dialog, saved or not. */
export class KeyTests extends Viewed<KeyTestsView> {
  readonly #copy: SettingsCopy;
  readonly #request: typeof ipcInvoke;
  #hasTestedStored = false;

  constructor(copy: SettingsCopy, request: typeof ipcInvoke) {
    super({ states: {}, models: {} });
    this.#copy = copy;
    this.#request = request;
  }

  /** The key, or what belongs to it, was changed: what was said of it no longer holds. */
  clear(id: ProviderId | DetectorId): void {
    this.#note(id, undefined);
  }

  #note(id: ProviderId | DetectorId, state: KeyTestState | undefined): void {
    const { [id]: _, ...others } = this.getView().states;
    this.show({ states: state ? { ...others, [id]: state } : others });
  }

  /** The first look at the providers tests the keys that are there, once for each opening of the dialog. */
  testStored(ids: readonly ProviderId[]): void {
    if (this.#hasTestedStored) return;
    this.#hasTestedStored = true;
    const { providers } = this.#copy.getView().settings;
    for (const id of ids) if (providers[id].apiKey) void this.testProvider(id);
  }

  async testProvider(id: ProviderId): Promise<void> {
    const key = this.#copy.getView().settings.providers[id].apiKey;
    if (!key) return this.#note(id, { state: 'err', message: 'Enter an API key first.' });
    this.#note(id, { state: 'testing' });
    // The answer is about the key that was sent. The writer may have typed another one since.
    const isStale = () => this.#copy.getView().settings.providers[id].apiKey !== key;
    const state = await this.#request('ai:listModels', id, key).then(
      (reply): KeyTestState => {
        if (!reply.ok) return { state: reply.error.kind === 'quota' ? 'warn' : 'err', message: reply.error.message };
        if (!isStale()) this.#takeModels(id, reply);
        return reply.warning ? { state: 'warn', message: reply.warning } : { state: 'ok', message: connected(reply) };
      },
      (error): KeyTestState => ({ state: 'err', message: messageOf(error) }),
    );
    if (!isStale()) this.#note(id, state);
  }

  #takeModels(id: ProviderId, { models, defaultModel }: ModelList): void {
    this.show({ models: { ...this.getView().models, [id]: models } });
    const { model } = this.#copy.getView().settings.providers[id];
    if (!models.some((offered) => offered.id === model)) this.#copy.fillInModel(id, defaultModel);
  }

  async testDetector(id: DetectorId): Promise<void> {
    const tested = this.#copy.getView().settings.detectors[id];
    this.#note(id, { state: 'testing' });
    const state = await this.#request('detector:test', id, tested).then(
      (reply): KeyTestState =>
        reply.ok
          ? accepted(reply)
          : { state: reply.error.kind === 'quota' ? 'warn' : 'err', message: reply.error.message },
      (error): KeyTestState => ({ state: 'err', message: messageOf(error) }),
    );
    const { apiKey, email } = this.#copy.getView().settings.detectors[id];
    if (apiKey === tested.apiKey && email === tested.email) this.#note(id, state);
  }
}

function connected({ models, credit }: ModelList): string {
  const { remaining, currency = '$' } = credit ?? {};
  const left = typeof remaining === 'number' ? ` · ${currency}${remaining.toFixed(2)} credit left` : '';
  return `Connected · ${models.length} models available${left}`;
}

const accepted = ({ warning, info }: KeyTest): KeyTestState =>
  warning ? { state: 'warn', message: warning } : { state: 'ok', message: info || 'Key accepted' };
