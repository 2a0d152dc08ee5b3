import { randomUUID } from 'node:crypto';
import type { CloudSettings, CloudState, CloudStatus } from '../../shared/cloud/types.ts';
import { takingTurns } from '../../shared/inTurn.ts';
import { Gate } from '../parallel.ts';
import { within } from '../within.ts';
import { type FileKeys, fileKeys } from './crypto/index.ts';
import type { CloudSyncDeps } from './deps.ts';
import { createDrive, type DriveClient } from './drive.ts';
import type { Scanner } from './files/scan.ts';
import { fileThreads } from './files/threads.ts';
import { type AccessToken, createGoogleAuth, type GoogleAuth } from './googleAuth.ts';
import { http } from './http.ts';
import type { Gauge } from './pass/gauge.ts';
import { SentWrites } from './state/sentWrites.ts';
import { openLog, type SyncLog } from './state/syncLog.ts';
import { loadState, resetState, type SyncState, saveState } from './state/syncState.ts';
import { paused, SyncError } from './syncError.ts';

/** For so many milliseconds a pass may keep the writer waiting. */
const PASS_PATIENCE = 4000;
/** An access token with less time left is replaced before it is used. */
const TOKEN_MARGIN = 60_000;

export type Phase = Exclude<CloudState, 'paused'>;

/** What the cloud library held when it was last listed, and what was added since. */
export interface Listing {
  /** Drive's ids by cloud name. */
  ids: Map<string, string>;
  /** Other computers may have added contents since they were listed. */
  isOld?: boolean;
  /** Records that came, but could not be opened. */
  damaged: Set<string>;
  /** Those of the pass before. */
  damagedBefore?: ReadonlySet<string>;
}

/**
 * The state that the operations of one bookshelf's cloud sync share: the sign-in, the unlocked key, what is known of both
 * sides, and what the window is shown of it.
 */
export class Engine {
  readonly deps: CloudSyncDeps;
  readonly auth: GoogleAuth;
  readonly drive: DriveClient;
  readonly log: SyncLog;
  readonly threads = fileThreads;
  /** Requests with contents under way at once; fewer after Google has asked for that. */
  readonly transfers = new Gate(8);
  /** Bytes of files that are in memory. */
  readonly memory = new Gate(64 * 2 ** 20);

  refreshToken = '';
  access: AccessToken | undefined;
  dataKey: Uint8Array | undefined;
  keys: FileKeys | undefined;
  #state: SyncState | undefined;
  #sent: SentWrites | undefined;

  phase: Phase = 'off';
  lastError = '';
  /** What the last full pass said of folders that cannot be read. It stays until the next one. */
  brokenFolders = '';
  /** Changed here and waiting: a book's id, "series:<id>", "library" or "fonts". */
  readonly dirty = new Set<string>();
  gauge: Gauge | undefined;
  listing: Listing | undefined;
  openBook: { bookId: string; title: string } | undefined;
  /** The number of the sign-in that the writer wants; one with another number is given up. */
  signIn = 0;
  /**
   * While sync is on, the writer signs in anew. Until this bookshelf's library is found there, or they go on with another
   * one, no pass runs, and the sign-in `before` may come back.
   */
  trial: { before: Pick<Engine, 'refreshToken' | 'access'>; email: string } | undefined;
  /** A cloud library that is being made. */
  making: Promise<unknown> | undefined;
  /** Sync is being turned off. */
  isLeaving = false;
  /** The Drive id of this computer's presence. */
  presenceId: string | undefined;
  /** By conflict, the hash of this computer's text as the writer was shown it; empty for none. Their choice is about that. */
  readonly shownTexts = new Map<string, string>();
  /** By folder, the files that were not as last synced when it was first looked at. What goes after that, the writer removes. */
  readonly changedAtStart = new Map<string, ReadonlySet<string>>();
  /** Second records of one name that other computers wrote. */
  readonly foreignSpares = new Set<string>();

  /** The pass under way. */
  running: Promise<unknown> | undefined;
  /** Passes that were asked for during one, by what they are about. */
  readonly waiting = new Map<string, Promise<CloudStatus>>();
  isDisposed = false;
  /** Begins a full pass again and again. */
  timer: NodeJS.Timeout | undefined;
  /** Begins a full pass after a start or a pause. */
  firstTimer: NodeJS.Timeout | undefined;
  /** Begins a pass over what changed. */
  idleTimer: NodeJS.Timeout | undefined;
  /** While above 0, no pass begins. */
  #holds = 0;
  readonly #alone = takingTurns();
  #stop = new AbortController();

  constructor(deps: CloudSyncDeps) {
    this.deps = deps;
    const { library, clientId, clientSecret, endpoints, openBrowser, timeoutMs } = deps;
    const client = deps.http ?? http;
    this.log = openLog(deps.dataDir, () => ({ root: library.root(), archive: library.archiveRoot() }));
    this.auth = createGoogleAuth({ clientId, clientSecret, endpoints: endpoints?.auth, openBrowser, http: client });
    this.drive = createDrive({
      getToken: (force) => this.#token(force),
      endpoints: endpoints?.drive,
      timeoutMs,
      http: client,
      wait: deps.wait,
      log: (line) => this.log(`drive ${line}`),
      signal: () => this.#stop.signal,
      onRateLimit: () => this.transfers.halve(),
    });
  }

  get settings(): CloudSettings {
    return this.deps.getSettings().cloud;
  }

  get stateDir(): string {
    return this.deps.stateDir ?? this.deps.dataDir;
  }

  get deviceName(): string {
    return this.settings.deviceName || this.deps.defaultDeviceName;
  }

  // The sync state

  /** Only a start, a sign-in or a note of a deletion can find it not loaded. */
  get state(): SyncState {
    if (!this.#state) throw new SyncError('NOT_READY', 'Cloud sync has not started yet. Try again in a moment.');
    return this.#state;
  }

  get isLoaded(): boolean {
    return this.#state !== undefined;
  }

  async load({ again = false } = {}): Promise<void> {
    if (!again && this.#state) return;
    this.#sent = await SentWrites.load(this.stateDir);
    this.#state = await loadState(this.stateDir);
  }

  get sent(): SentWrites {
    return this.#sent!;
  }

  /** Is another computer from now on: others write under the id that this one had. */
  async takeNewId(): Promise<void> {
    this.state.deviceId = randomUUID();
    this.#sent = new SentWrites(this.stateDir);
    this.presenceId = undefined;
    await this.save();
  }

  get scanner(): Scanner {
    return { threads: this.threads, hashes: this.state.hashes };
  }

  readonly #inTurn = takingTurns();

  /** Saves one after the other, so that the last one stands. */
  save(): Promise<void> {
    return this.#inTurn(() => saveState(this.stateDir, this.state));
  }

  /** Forgets all that is known of a cloud library, for another one. */
  async resetLibrary(libraryId: string): Promise<void> {
    await this.load();
    this.listing = undefined;
    this.presenceId = undefined;
    const root = this.deps.library.root();
    this.#state = await resetState(this.stateDir, this.state, { libraryId, root });
  }

  // Access

  /** Every request to Drive asks for one, and so holds to the Offline mode. */
  async #token(force: boolean): Promise<string> {
    if (this.deps.isPaused()) throw paused();
    if (!this.refreshToken) throw new SyncError('SIGNED_OUT', 'Sign in to Google Drive in Settings → Cloud sync.');
    const isFresh = this.access && this.access.expiresAt - Date.now() > TOKEN_MARGIN;
    if (!isFresh || force)
      this.access = await this.auth.refresh(this.refreshToken).catch((error) => {
        throw error.code === 'REVOKED' ? new SyncError('SIGNED_OUT', error.message) : error;
      });
    return this.access!.accessToken;
  }

  unlock(dataKey: Uint8Array): void {
    this.dataKey = new Uint8Array(dataKey);
    this.keys = fileKeys(dataKey);
  }

  /** Forgets the sign-in and the key. */
  lock(): void {
    this.refreshToken = '';
    this.access = undefined;
    this.trial = undefined;
    this.dataKey = undefined;
    this.keys = undefined;
  }

  /** Whether a pass may run. */
  get isReady(): boolean {
    const hasAccess = this.refreshToken !== '' && this.keys !== undefined;
    const mayRun = !this.isDisposed && !this.#holds && !this.trial;
    return mayRun && this.settings.enabled && !this.deps.isPaused() && hasAccess;
  }

  /**
   * Runs work that no pass may meet. The one under way ends first: what it asks of Drive from now on fails, and whatever it
   * has done is kept. Each such work has its turn: to turn sync on and off at once would leave it half on.
   */
  async withoutPass<Result>(work: () => Promise<Result>): Promise<Result> {
    this.#holds++;
    try {
      return await this.#alone(async () => {
        await this.endPass();
        return work();
      });
    } finally {
      this.#holds--;
    }
  }

  /**
   * Runs work in the place of a pass: after the one under way, and before any that is asked for meanwhile. The writer waits
   * for it, and a pass can take hours: one that goes on too long is ended first, and `onCut` hears of it.
   */
  async asPass<Result>(work: () => Promise<Result>, onCut: () => void): Promise<Result> {
    while (this.running || this.#holds) {
      const { running } = this;
      if (!running) {
        await this.#alone(async () => {});
        continue;
      }
      await within(PASS_PATIENCE, running);
      if (this.running !== running) continue;
      onCut();
      await this.endPass();
    }
    const done = work();
    this.running = done.then(
      () => {},
      () => {},
    );
    return done.finally(() => {
      this.running = undefined;
    });
  }

  async endPass(): Promise<void> {
    if (!this.running) return;
    this.#stop.abort(paused());
    await this.running.catch(() => {});
    if (this.#stop.signal.aborted) this.#stop = new AbortController();
  }

  // What the window sees

  setPhase(phase: Phase, error = ''): void {
    this.phase = phase;
    this.lastError = error;
    this.tellState();
  }

  tellState(): void {
    this.deps.send('cloud:state', this.status());
  }

  status(): CloudStatus {
    const { deps, settings, phase } = this;
    const state = this.#state;
    const isPaused = settings.enabled && deps.isPaused();
    return {
      configured: deps.clientId !== '',
      enabled: settings.enabled,
      state: isPaused ? 'paused' : phase,
      paused: isPaused,
      email: settings.email,
      keyMode: settings.keyMode || 'remember',
      deviceName: this.deviceName,
      canRemember: deps.protect('test') !== null,
      lastSync: state?.lastSync ?? '',
      error: this.lastError,
      conflicts: state?.conflicts.length ?? 0,
      books: state?.books.size ?? 0,
      pending: this.dirty.size,
      busy: this.running !== undefined,
      progress: this.gauge ? { ...this.gauge.progress } : null,
    };
  }
}
