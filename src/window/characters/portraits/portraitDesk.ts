import type { PortraitRequest, ShownPicture } from '../../../shared/characters/answers.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import { trackSave } from '../../app/flush.ts';
import { type ipcInvoke, messageOf } from '../../app/request.ts';
import type { DialogService } from '../../kit/dialogService.ts';
import type { Toast } from '../../kit/toast.ts';
import { Viewed } from '../../kit/viewed.ts';

interface PictureInHand extends ShownPicture {
  /** Who has drawn it; absent for a file of the writer's. */
  madeBy?: string;
}

interface DeskView {
  /** The book that the portrait is for; empty for the main one. */
  book: string;
  busy: 'make' | 'pick' | 'save' | 'remove' | '';
  /** A picture that is not kept yet. */
  shown: PictureInHand | undefined;
  /** Why the last action failed; empty when it did not. */
  problem: string;
}

interface DeskTools {
  request: typeof ipcInvoke;
  toast: Toast;
  dialogs: Pick<DialogService, 'confirm'>;
  /** How messages call the person. */
  name: () => string;
  /** The portraits on disk are other ones. */
  onChanged: () => Promise<void>;
}

/** Where a person's portraits are made, chosen, kept and removed: one thing at a time. */
export class PortraitDesk extends Viewed<DeskView> {
  readonly #scope: SetScope;
  readonly #id: string;
  readonly #tools: DeskTools;

  constructor(scope: SetScope, id: string, book: string, tools: DeskTools) {
    super({ book, busy: '', shown: undefined, problem: '' });
    this.#scope = scope;
    this.#id = id;
    this.#tools = tools;
  }

  /** A picture is only ever kept where it was made for. */
  readonly chooseBook = (book: string): void => this.show({ book, shown: undefined, problem: '' });

  readonly discard = (): void => this.show({ shown: undefined });

  /** `service` is what the writer calls the provider. */
  make(order: Pick<PortraitRequest, 'provider' | 'model' | 'prompt' | 'reference'>, service: string): Promise<void> {
    const { book } = this.getView();
    return this.#work('make', async () => {
      const wanted = { scope: this.#scope, id: this.#id, book, ...order };
      const picture = await this.#tools.request('characters:portraitMake', wanted);
      this.show({ shown: { ...picture, madeBy: service } });
    });
  }

  readonly pick = (): Promise<void> =>
    this.#work('pick', async () => {
      const picture = await this.#tools.request('characters:portraitPick');
      if (picture) this.show({ shown: picture });
    });

  readonly keep = (): Promise<void> =>
    this.#work('save', async () => {
      const { shown, book } = this.getView();
      if (!shown) return;
      const { request, toast, onChanged } = this.#tools;
      const { token } = shown;
      await trackSave(request('characters:portraitSave', this.#scope, this.#id, { book, token }));
      this.show({ shown: undefined });
      await onChanged();
      toast(`${this.#whose()} is saved.`, { kind: 'success' });
    });

  readonly remove = async (): Promise<void> => {
    const isSure = await this.#tools.dialogs.confirm({
      title: `Remove ${this.#whose()}?`,
      message: 'The picture goes to the Recycle Bin.',
      confirmLabel: 'Remove',
      danger: true,
    });
    if (!isSure) return;
    await this.#work('remove', async () => {
      const { book } = this.getView();
      await trackSave(this.#tools.request('characters:portraitRemove', this.#scope, this.#id, { book }));
      await this.#tools.onChanged();
    });
  };

  /** "Oda’s portrait for Low Water" */
  #whose(): string {
    const { book } = this.getView();
    return `${this.#tools.name()}’s portrait${book && ` for ${book}`}`;
  }

  async #work(busy: DeskView['busy'], work: () => Promise<void>): Promise<void> {
    if (this.getView().busy) return;
    this.show({ busy, problem: '' });
    try {
      await work();
    } catch (error) {
      this.show({ problem: messageOf(error) });
    }
    this.show({ busy: '' });
  }
}
