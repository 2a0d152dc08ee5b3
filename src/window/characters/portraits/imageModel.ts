import { IMAGE_PROVIDERS, type ImageProvider, PREFERRED_IMAGE_MODELS } from '../../../shared/ai/imageModels.ts';
import type { AiModel, ProviderChoice } from '../../../shared/ai/types.ts';
import { recordOf, textOf } from '../../../shared/book/values.ts';
import type { ipcInvoke } from '../../app/request.ts';
import { messageOf } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';

interface ImageModelView {
  providerId: ImageProvider;
  /** Empty for none. */
  model: string;
  models: readonly AiModel[];
  loading: boolean;
  /** Why the models are not known. */
  error: string;
}

interface ImageModelTools {
  request: typeof ipcInvoke;
  storage: Pick<Storage, 'getItem' | 'setItem'>;
}

type ImageService = ProviderChoice & { id: ImageProvider };

const STORED_AS = 'ml-portrait-model';

/** Who draws portraits, and with which model. The last choice of a model is remembered. */
export class ImageModel extends Viewed<ImageModelView> {
  readonly providers: readonly ImageService[];
  readonly #tools: ImageModelTools;
  #asked = 0;

  constructor(all: readonly ProviderChoice[], tools: ImageModelTools) {
    const providers = IMAGE_PROVIDERS.flatMap((id) => {
      const provider = all.find((one) => one.id === id);
      return provider ? [{ ...provider, id }] : [];
    });
    const ready = providers.filter((provider) => provider.ready);
    const saved = readSaved(tools.storage).provider;
    const { id = IMAGE_PROVIDERS[0] } = ready.find(({ id }) => id === saved) ?? ready[0] ?? providers[0] ?? {};
    super({ providerId: id, model: '', models: [], loading: false, error: '' });
    this.providers = providers;
    this.#tools = tools;
  }

  get provider(): ImageService | undefined {
    return this.providers.find(({ id }) => id === this.getView().providerId);
  }

  readonly setProviderId = (providerId: ImageProvider): void => {
    this.show({ providerId });
    void this.load();
  };

  readonly setModel = (model: string): void => {
    this.show({ model });
    try {
      this.#tools.storage.setItem(STORED_AS, JSON.stringify({ provider: this.getView().providerId, model }));
    } catch {
      // the choice is for this once, then
    }
  };

  /** Asks what the provider's key can use. */
  async load(): Promise<void> {
    const asked = ++this.#asked;
    const { providerId } = this.getView();
    this.show({ models: [], model: '', error: '', loading: false });
    if (!this.provider?.ready) return;
    this.show({ loading: true });
    const found = await this.#ask(providerId).catch((error) => ({ error: messageOf(error) }));
    if (asked === this.#asked) this.show({ ...found, loading: false });
  }

  async #ask(providerId: ImageProvider): Promise<Partial<ImageModelView>> {
    const answer = await this.#tools.request('characters:imageModels', providerId);
    if (!answer.ok) {
      const models = PREFERRED_IMAGE_MODELS[providerId].map((id) => ({ id, name: `${id} (not checked)` }));
      const problem = answer.error.message || 'The models could not be listed.';
      return { models, model: models[0]?.id ?? '', error: `${problem} You can still try a usual model.` };
    }
    const { models, defaultModel } = answer;
    const saved = readSaved(this.#tools.storage);
    const isListed = saved.provider === providerId && models.some(({ id }) => id === saved.model);
    return { models, model: isListed ? saved.model : defaultModel };
  }
}

function readSaved(storage: ImageModelTools['storage']): { provider: string; model: string } {
  try {
    const { provider, model } = recordOf(JSON.parse(storage.getItem(STORED_AS) ?? ''));
    return { provider: textOf(provider), model: textOf(model) };
  } catch {
    return { provider: '', model: '' };
  }
}
