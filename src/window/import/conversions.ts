import type { ConversionView } from '../../shared/import/types.ts';
import { type ipcInvoke, messageOf } from '../app/request.ts';
import type { Toast } from '../kit/toast.ts';
import { Viewed } from '../kit/viewed.ts';

interface ConversionsTools {
  request: typeof ipcInvoke;
  toast: Toast;
  importFile: (file: string) => Promise<void>;
}

interface ConversionsView {
  /** Newest first. */
  all: readonly ConversionView[];
  /** One that has just ended well, until the writer has heard of it. */
  announced?: ConversionView | undefined;
}

const FAILURE_MS = 15_000;

/** The conversions of PDFs that the window knows of, and what the writer does with them. */
export class Conversions extends Viewed<ConversionsView> {
  readonly #tools: ConversionsTools;

  constructor(tools: ConversionsTools) {
    super({ all: [] });
    this.#tools = tools;
  }

  async load(): Promise<void> {
    const all = await this.#tools.request('pdfconvert:list').catch(() => undefined);
    if (all) this.show({ all });
  }

  readonly take = (job: ConversionView): void => {
    this.show({ all: [job, ...this.#without(job.id)], ...(job.status === 'done' && { announced: job }) });
    if (job.status === 'failed')
      this.#tools.toast(`The conversion of “${job.name}” stopped: ${job.error}`, {
        kind: 'error',
        timeout: FAILURE_MS,
      });
  };

  #without(id: string): ConversionView[] {
    return this.getView().all.filter((job) => job.id !== id);
  }

  readonly later = (): void => this.show({ announced: undefined });
  readonly stop = (): Promise<void> => this.#try(() => this.#tools.request('pdfconvert:stop'));
  readonly goOn = (id: string): Promise<void> => this.#try(() => this.#tools.request('pdfconvert:resume', id));
  readonly reveal = (file: string): Promise<void> => this.#try(() => this.#tools.request('pdfconvert:reveal', file));

  readonly discard = (id: string): Promise<void> =>
    this.#try(async () => {
      await this.#tools.request('pdfconvert:discard', id);
      this.show({ all: this.#without(id) });
    });

  /**
   * The text stays beside its PDF; only what was kept of the conversion goes. One with missing pages stays: the writer can
   * still have them read.
   */
  readonly import = async ({ id, output, status }: ConversionView): Promise<void> => {
    this.later();
    if (status === 'done') await this.discard(id);
    await this.#try(() => this.#tools.importFile(output));
  };

  async #try(work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.#tools.toast(messageOf(error), { kind: 'error' });
    }
  }
}
