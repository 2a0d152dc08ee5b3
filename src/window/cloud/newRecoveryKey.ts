import { registerFlush, trackSave } from '../app/flush.ts';
import { type ipcInvoke, messageOf } from '../app/request.ts';
import { Viewed } from '../kit/viewed.ts';

interface NewKeyView {
  isBusy: boolean;
  /** Why the last try failed. */
  error: string;
  /** Empty until it is there. */
  recoveryKey: string;
  /** False while nobody knows whether it has taken the place of the old one. */
  isCertain: boolean;
  /** The dialog has opened again by itself. */
  isUnasked: boolean;
}

interface NewKeyTools {
  invoke: typeof ipcInvoke;
  /** Opens the dialog when that disturbs nobody. */
  showLater(): void;
}

const NOTHING: NewKeyView = { isBusy: false, error: '', recoveryKey: '', isCertain: true, isUnasked: false };

/**
 * The making of a new recovery key. It outlives its dialog: once the old key opens nothing any more, the writer has to see
 * the new one, also when they have closed the dialog or the window meanwhile.
 */
export class NewRecoveryKey extends Viewed<NewKeyView> {
  readonly #tools: NewKeyTools;
  #isShown = false;

  constructor(tools: NewKeyTools) {
    super(NOTHING);
    this.#tools = tools;
    registerFlush(async () =>
      this.getView().recoveryKey ? [{ what: 'your new recovery key, which is shown only once' }] : undefined,
    );
  }

  /** While the dialog is shown. Answers how to end that. */
  readonly open = (): (() => void) => {
    this.#isShown = true;
    return () => {
      this.#isShown = false;
    };
  };

  /** The writer closes the dialog: a key that it showed is shown no more. */
  forget(): void {
    if (!this.getView().isBusy) this.show(NOTHING);
  }

  async make(password: string): Promise<void> {
    if (!this.getView().isBusy) await trackSave(this.#make(password), 'Making your new recovery key…');
  }

  async #make(password: string): Promise<void> {
    this.show({ isBusy: true, error: '' });
    try {
      const { recoveryKey, isCertain } = await this.#tools.invoke('cloud:newRecoveryKey', { password });
      this.show({ isBusy: false, recoveryKey, isCertain, isUnasked: !this.#isShown });
      if (!this.#isShown) this.#tools.showLater();
    } catch (error) {
      this.show({ isBusy: false, error: this.#isShown ? messageOf(error) : '' });
    }
  }
}
