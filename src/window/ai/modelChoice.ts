import type { AiModel, AiResult, ModelList, ProviderChoice, ProviderId } from '../../shared/ai/types.ts';
import { Viewed } from '../kit/viewed.ts';

interface ModelChoiceView {
  providerId: ProviderId;
  /** Empty for the provider's own choice. */
  model: string;
  /** What the provider's key can use; empty until it has answered. */
  models: AiModel[];
  loading: boolean;
}

type ListModels = (provider: ProviderId) => Promise<AiResult<ModelList>>;

/** Which provider and model a tool asks: the preferred one if it has a key, with the model from Settings. */
export class ModelChoice extends Viewed<ModelChoiceView> {
  readonly #providers: readonly ProviderChoice[];
  readonly #listModels: ListModels;

  constructor(providers: readonly ProviderChoice[], preferred: string, listModels: ListModels) {
    const wanted = providers.find(({ id }) => id === preferred);
    const start = wanted?.ready ? wanted : (providers.find(({ ready }) => ready) ?? providers[0]!);
    super({ providerId: start.id, model: start.model, models: [], loading: false });
    this.#providers = providers;
    this.#listModels = listModels;
  }

  get provider(): ProviderChoice {
    return this.#providers.find(({ id }) => id === this.getView().providerId)!;
  }

  readonly setProviderId = (providerId: ProviderId): void => {
    const { model = '' } = this.#providers.find(({ id }) => id === providerId) ?? {};
    this.show({ providerId, model, models: [], loading: false });
    void this.load();
  };

  readonly setModel = (model: string): void => this.show({ model });

  /** Asks for the provider's models. A failure leaves the choice as it is: the tool will say what is wrong. */
  async load(): Promise<void> {
    const { id, ready } = this.provider;
    if (!ready) return;
    this.show({ loading: true });
    const list = await this.#listModels(id).catch(() => null);
    const { providerId, model } = this.getView();
    if (providerId !== id) return;
    this.show({ loading: false, ...(list?.ok && { models: list.models, model: model || list.defaultModel }) });
  }
}

interface Option<Id extends string> {
  id: Id;
  label: string;
  disabled?: boolean;
}

export const providerOptions = <Id extends ProviderId>(
  providers: readonly (ProviderChoice & { id: Id })[],
): Option<Id>[] =>
  providers.map(({ id, name, ready }) => ({ id, label: ready ? name : `${name} — no key`, disabled: !ready }));

export const modelLabel = ({ id, name }: AiModel): string => (name === id ? id : `${name} — ${id}`);

export function modelOptions({ model, models, loading }: ModelChoiceView): Option<string>[] {
  const listed = models.map((one) => ({ id: one.id, label: modelLabel(one) }));
  if (!model) return [{ id: '', label: loading ? 'Loading models…' : 'Provider default' }, ...listed];
  if (models.some(({ id }) => id === model)) return listed;
  return [{ id: model, label: models.length ? `${model} (not in list)` : model }, ...listed];
}
