import { trackSave, type Unsaved } from '../../app/flush.ts';
import { messageOf } from '../../app/request.ts';
import type { ConfirmOptions, DialogService } from '../../kit/dialogService.ts';
import type { Toast } from '../../kit/toast.ts';
import { Viewed } from '../../kit/viewed.ts';

/** What the book screen gives a dialog that changes many chapters at once. */
export interface FixUpProps {
  bookId: string;
  onClose: () => void;
  /** Saves the open chapter; answers what could not be saved. */
  beforeScan: () => Promise<readonly Unsaved[]>;
  /** Shows what became of the chapters. */
  afterChange: () => Promise<void>;
}

interface FixUpTools extends Omit<FixUpProps, 'bookId'> {
  dialogs: Pick<DialogService, 'confirm'>;
  toast: Toast;
}

interface FixUpView<Found> {
  /** None while the manuscript is searched. */
  found?: Found | undefined;
  isBusy: boolean;
}

/** Finds a pattern in all chapters of a book and changes it there, once the writer has agreed. */
export class FixUp<Found> extends Viewed<FixUpView<Found>> {
  readonly #scan: () => Promise<Found>;
  readonly #tools: FixUpTools;

  constructor(scan: () => Promise<Found>, tools: FixUpTools) {
    super({ isBusy: false });
    this.#scan = scan;
    this.#tools = tools;
  }

  async search(): Promise<void> {
    const { beforeScan, onClose, toast } = this.#tools;
    this.show({ found: undefined });
    try {
      // Where a chapter's latest text is not in its file, both the counts and the change would pass it by.
      const [unsaved] = await beforeScan();
      if (unsaved)
        throw new Error(
          `Not everything in this book is saved yet: ${unsaved.what}. Settle that on the chapter’s page first.`,
        );
      this.show({ found: await this.#scan() });
    } catch (error) {
      toast(messageOf(error), { kind: 'error' });
      onClose();
    }
  }

  /** `change` answers what is to be told of it. */
  async convert(question: ConfirmOptions, change: () => Promise<string>): Promise<void> {
    const { dialogs, toast, afterChange } = this.#tools;
    if (this.getView().isBusy || !(await dialogs.confirm(question))) return;
    this.show({ isBusy: true });
    try {
      toast(await trackSave(change(), 'Changing the whole book…'), { kind: 'success' });
      await afterChange();
      await this.search();
    } catch (error) {
      toast(messageOf(error), { kind: 'error' });
    } finally {
      this.show({ isBusy: false });
    }
  }
}
