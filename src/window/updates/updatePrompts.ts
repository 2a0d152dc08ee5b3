import type { SettingsChange } from '../../shared/settings/types.ts';
import type {
  PendingUpdate,
  StaleUpdates,
  UpdateCheckResult,
  UpdateNotice,
  UpdateRequest,
  UpdateServerId,
} from '../../shared/update/types.ts';
import type { Unsaved } from '../app/flush.ts';
import { type ipcInvoke, messageOf } from '../app/request.ts';
import type { Toast } from '../kit/toast.ts';
import { Viewed } from '../kit/viewed.ts';
import { askForUpdate, tellOfCheck } from './check.ts';
import { UPDATE_SERVER_LABELS } from './wording.ts';

type Available = Extract<UpdateCheckResult, { status: 'available' }>;

export type Prompt =
  | ({ kind: 'available'; home?: UpdateServerId | undefined; canFallback?: boolean } & Available)
  | ({ kind: 'euUnavailable' } & UpdateNotice)
  | ({ kind: 'stale' } & StaleUpdates)
  | { kind: 'notInstalled'; message: string };

export interface PromptView {
  prompt: Prompt | undefined;
  /** It comes while the writer does something else. */
  isUnasked: boolean;
  phase: 'ask' | 'downloading' | 'installing' | 'failed';
  progress: number;
  failure: string;
  /** Another server is being asked. */
  isAsking: boolean;
  switchMessage: string;
  /** The box "Always update from". */
  remember: boolean;
}

const NEW = {
  phase: 'ask',
  progress: 0,
  failure: '',
  isAsking: false,
  switchMessage: '',
  remember: false,
} as const;

interface Tools {
  invoke: typeof ipcInvoke;
  toast: Toast;
  saveSettings(changes: SettingsChange): Promise<unknown>;
  flushAll(): Promise<Unsaved[]>;
  /** Milliseconds in which the writer reads that the program restarts. */
  notice?: number;
}

const NOTICE_MS = 2500;
/** Who has asked for a check and waited longer may be writing again. */
const AT_ONCE_MS = 2000;

const KINDS = {
  'update:available': 'available',
  'update:euUnavailable': 'euUnavailable',
  'update:stale': 'stale',
  'update:notInstalled': 'notInstalled',
} as const;

/** The one prompt about updates that the window shows, and what its buttons do. */
export class UpdatePrompts extends Viewed<PromptView> {
  readonly #tools: Tools;

  constructor(tools: Tools) {
    super({ prompt: undefined, isUnasked: false, ...NEW });
    this.#tools = tools;
  }

  /** Shows a prompt in place of the one there is. What that one had under way installs nothing any more. */
  open(prompt: Prompt, isUnasked = false): void {
    const home = prompt.kind === 'available' ? { home: prompt.server } : {};
    this.#turn++;
    this.show({ ...NEW, prompt: { ...prompt, ...home }, isUnasked });
  }

  /** Changes with every prompt, so that late answers are known. */
  #turn = 0;

  #close(): void {
    this.#turn++;
    this.show({ prompt: undefined });
  }

  /** Something that the main process asks by itself. */
  take({ event, payload }: PendingUpdate): void {
    this.open({ kind: KINDS[event], ...payload } as Prompt, true);
  }

  /** Fetches what the main process asked before the window listened. */
  async takePending(): Promise<void> {
    const turn = this.#turn;
    const pending = await this.#tools.invoke('update:pending').catch(() => null);
    if (pending && turn === this.#turn) this.take(pending);
  }

  /** The check that the writer asks for. It says how it went, whatever comes out. */
  async checkForUpdates(options?: UpdateRequest): Promise<UpdateCheckResult['status']> {
    const { invoke, toast } = this.#tools;
    const start = performance.now();
    const result = await askForUpdate(options, invoke);
    const isLate = performance.now() - start > AT_ONCE_MS && !this.getView().prompt;
    tellOfCheck(result, toast, (prompt) => this.open(prompt, isLate));
    return result.status;
  }

  // "Update available"

  readonly setRemember = (remember: boolean): void => this.show({ remember });

  readonly later = (): void => this.#answer('update:later');

  #answer(channel: 'update:later' | 'update:dismiss' | 'update:staleAck'): void {
    void this.#tools.invoke(channel).catch(() => {});
    this.#close();
  }

  async switchUpdateServer(server: UpdateServerId): Promise<void> {
    const { prompt, isAsking } = this.getView();
    if (prompt?.kind !== 'available' || prompt.server === server || isAsking) return;
    const turn = this.#turn;
    this.show({ isAsking: true, switchMessage: '' });
    const result = await askForUpdate({ server }, this.#tools.invoke);
    if (turn !== this.#turn) return;
    this.show({ isAsking: false });
    if (result.status === 'available') this.show({ prompt: { ...prompt, ...result } });
    else if (result.status === 'latest')
      this.show({ switchMessage: `The ${UPDATE_SERVER_LABELS[server]} server does not offer a newer version yet.` });
    else {
      const message = (result.status === 'error' && result.message) || 'That server could not be reached.';
      this.show({ switchMessage: `${message} Still using ${UPDATE_SERVER_LABELS[prompt.server]}.` });
    }
  }

  /** Without a server, from the one that the prompt shows. */
  async downloadAndInstall(other?: 'us'): Promise<void> {
    const { invoke, toast, saveSettings, flushAll, notice = NOTICE_MS } = this.#tools;
    const { prompt, remember } = this.getView();
    if (prompt?.kind !== 'available') return;
    const turn = this.#turn;
    const fail = (failure: string) => {
      if (turn === this.#turn) this.show({ phase: 'failed', failure });
    };
    this.show({ phase: 'downloading', progress: 0 });
    if (remember && !other) await saveSettings({ updateServer: prompt.server }).catch(() => {});
    const server = other ?? prompt.server;
    const result = await invoke('update:download', { server }).catch((error) => ({
      ok: false,
      message: messageOf(error),
      canFallback: undefined,
    }));
    if (turn !== this.#turn) return;
    if (!result.ok) {
      this.show({ prompt: { ...prompt, canFallback: !!result.canFallback } });
      return fail(result.message || 'The update could not be downloaded.');
    }

    this.show({ phase: 'installing', prompt: { ...prompt, canFallback: false } });
    const unsaved = await flushAll();
    if (unsaved.length) return fail(notSaved(unsaved));
    await new Promise((resolve) => setTimeout(resolve, notice));
    if (turn !== this.#turn) return;
    try {
      if (!(await invoke('update:install')).dryRun) return;
      toast(`Update ${prompt.version} downloaded and verified (test mode: not installed).`, { kind: 'success' });
      if (turn === this.#turn) this.#close();
    } catch (error) {
      fail(messageOf(error));
    }
  }

  noteProgress(percent = 0): void {
    this.show({ progress: Math.min(100, Math.max(0, percent || 0)) });
  }

  // The others

  readonly acknowledge = (): void => this.#answer('update:staleAck');
  readonly dismiss = (): void => this.#answer('update:dismiss');

  /** What the writer decides when the European server fails. */
  async decideOnUs(isAllowed: boolean): Promise<void> {
    const { invoke, saveSettings } = this.#tools;
    if (this.getView().isAsking) return;
    if (this.getView().remember) void saveSettings({ updateFallback: isAllowed ? 'us' : 'never' }).catch(() => {});
    if (!isAllowed) return this.#answer('update:dismiss');
    const turn = this.#turn;
    this.show({ isAsking: true });
    void invoke('update:dismiss').catch(() => {});
    await this.checkForUpdates({ server: 'us' });
    if (turn === this.#turn) this.#answer('update:dismiss');
  }
}

/** The program would have ended over it. */
function notSaved(unsaved: readonly Unsaved[]): string {
  const list = [...new Set(unsaved.map(({ what, keptAt }) => (keptAt ? `${what} (a copy is kept: ${keptAt})` : what)))];
  return `The update was not installed, because this could not be saved: ${list.join('; ')}. Once it is saved, choose “Check for updates…” in the Help menu. The new version is downloaded already.`;
}
