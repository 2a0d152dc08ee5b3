import type { RunEstimate, RunProgress, RunRequest } from '../../../shared/characters/answers.ts';
import { isSameSet } from '../../../shared/characters/set.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import type { ipcInvoke } from '../../app/request.ts';
import type { DialogService } from '../../kit/dialogService.ts';
import { Viewed } from '../../kit/viewed.ts';

export type Progress = Omit<RunProgress, 'scope'>;

interface CastRunView {
  /** The books to read. */
  bookIds: readonly string[];
  /** What a run over them would send, as it was last told. */
  estimate: RunEstimate | undefined;
  isAsking: boolean;
  /** How the run fares, or how the last one ended. */
  progress: Progress | undefined;
}

interface CastRunTools {
  request: typeof ipcInvoke;
  dialogs: Pick<DialogService, 'confirm'>;
  showError: (error: unknown) => void;
}

/** For so many milliseconds after Start has become Stop, or Stop Start, a press still means what the button said before. */
const UNSEEN_MS = 700;

export const isGoing = (progress: Pick<Progress, 'phase'> | undefined): boolean =>
  progress?.phase === 'read' || progress?.phase === 'write';

/** The window's side of a run over the chapters with the writer's own key. The run itself outlives the window's dialog. */
export class CastRun extends Viewed<CastRunView> {
  readonly #scope: SetScope;
  readonly #tools: CastRunTools;
  #asked = 0;
  /** When the run was last seen to begin or to end. */
  #turned = Number.NEGATIVE_INFINITY;

  constructor(scope: SetScope, bookIds: readonly string[], tools: CastRunTools) {
    super({ bookIds, estimate: undefined, isAsking: false, progress: undefined });
    this.#scope = scope;
    this.#tools = tools;
  }

  protected override show(changes: Partial<CastRunView>): void {
    const wasGoing = isGoing(this.getView().progress);
    super.show(changes);
    if (isGoing(this.getView().progress) !== wasGoing) this.#turned = performance.now();
  }

  #isButtonSeen(): boolean {
    return performance.now() - this.#turned > UNSEEN_MS;
  }

  /** Asks what is left to send. Only the last question counts. */
  async ask(): Promise<void> {
    const asked = ++this.#asked;
    const { request, showError } = this.#tools;
    this.show({ isAsking: true });
    try {
      const estimate = await request('characters:runEstimate', this.#scope, { bookIds: [...this.getView().bookIds] });
      if (asked !== this.#asked) return;
      const isKnown = isGoing(this.getView().progress); // by events, which are newer
      this.show({ estimate, isAsking: false, ...(estimate.running && !isKnown && { progress: estimate.running }) });
    } catch (error) {
      if (asked !== this.#asked) return;
      this.show({ isAsking: false });
      showError(error);
    }
  }

  /** What still arrives for a panel that is gone is dropped. */
  readonly leave = (): void => void this.#asked++;

  tickBook(id: string, isOn: boolean): void {
    const others = this.getView().bookIds.filter((other) => other !== id);
    this.show({ bookIds: isOn ? [...others, id] : others });
    void this.ask();
  }

  /** Takes in what the main process tells of its runs. */
  readonly hear = ({ scope, ...progress }: RunProgress): void => {
    const isOurs = isSameSet(scope, this.#scope);
    if (isOurs) this.show({ progress });
    if (!isGoing(progress) && (isOurs || this.getView().estimate?.busy)) void this.ask();
  };

  async start(service: Pick<RunRequest, 'provider' | 'model'>): Promise<void> {
    if (!this.#isButtonSeen()) return;
    const { bookIds, estimate } = this.getView();
    this.show({ progress: { phase: 'read', done: 0, total: estimate?.chapters ?? 0, label: '' } });
    try {
      await this.#tools.request('characters:runStart', this.#scope, { ...service, bookIds: [...bookIds] });
    } catch (error) {
      this.show({ progress: undefined });
      this.#tools.showError(error);
    }
  }

  readonly stop = async (): Promise<void> => {
    if (!this.#isButtonSeen()) return;
    const { progress } = this.getView();
    if (progress) this.show({ progress: { ...progress, isStopping: true } });
    try {
      await this.#tools.request('characters:runStop');
    } catch (error) {
      this.show({ progress });
      this.#tools.showError(error);
    }
  };

  readonly startOver = async (): Promise<void> => {
    const { request, dialogs, showError } = this.#tools;
    const isSure = await dialogs.confirm({
      title: 'Start over?',
      message: 'What the last run read and wrote is forgotten, and every chapter is sent again.',
      confirmLabel: 'Start over',
    });
    if (!isSure) return;
    try {
      await request('characters:runDiscard', this.#scope);
      this.show({ progress: undefined });
      await this.ask();
    } catch (error) {
      showError(error);
    }
  };
}
