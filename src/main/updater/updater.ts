import type { Settings } from '../../shared/settings/types.ts';
import type {
  PendingUpdate,
  UpdateCheckResult,
  UpdateDownloadResult,
  UpdateProgress,
  UpdateRequest,
  UpdateServerChoice,
  UpdateServerId,
} from '../../shared/update/types.ts';
import { serverFor, UPDATE_FEEDS } from '../../shared/updateFeed.ts';
import { verGt } from '../../shared/versions.ts';
import { refusalOf } from '../fileRefusal.ts';
import { LibraryError, messageOf } from '../libraryError.ts';
import { type Release, readFeed } from './feed.ts';
import { fetchInstaller } from './fetchInstaller.ts';
import { localRegion } from './region.ts';

export interface UpdaterOptions {
  version: string;
  /** The folders of the two servers; empty for none. */
  urls: Record<UpdateServerId, string>;
  enabled: boolean;
  /** Where installers are downloaded to; nothing else lies there. */
  folder: string;
  getSettings(): Pick<Settings, 'updates' | 'updateServer' | 'updateFallback' | 'updateFrequency'>;
  saveSettings(): Promise<unknown>;
  /** Tells the window of something that the writer decides on. */
  show(prompt: PendingUpdate): void;
  onProgress(progress: UpdateProgress): void;
  /** Fails when an installer does not carry the signature that it must have, or is another version than the offered one. */
  checkSignature(installer: string, version: string): Promise<void>;
  /** Starts the installer and has the program end; fails when nothing was started. */
  install(installer: string): Promise<void>;
  /** Milliseconds that a check may take. */
  timeout?: number;
  /** Milliseconds that a download may hear nothing. */
  silence?: number;
  dryRun?: boolean;
}

const CHECK_TIMEOUT_MS = 15_000;

type Checked = Exclude<UpdateCheckResult, { status: 'off' }>;

/** Looks for new versions, downloads them and has them installed. Nothing of it happens by itself but the look at the start. */
export class Updater {
  readonly active: boolean;
  readonly #options: UpdaterOptions;
  /** The server of the last check. */
  #current: UpdateServerId | undefined;
  /** What each server offered last, if it was newer than this program. */
  readonly #offers = new Map<UpdateServerId, Release>();
  #download: Promise<UpdateDownloadResult> | undefined;
  #installer: string | undefined;
  #pending: PendingUpdate | null = null;

  constructor(options: UpdaterOptions) {
    this.#options = options;
    this.active = options.enabled && !!options.urls.eu && !!options.urls.us;
  }

  get urls(): Record<UpdateServerId, string> {
    return this.#options.urls;
  }

  /** This computer's own server. */
  home(): UpdateServerChoice & { url: string } {
    const choice = serverFor({ preference: this.#options.getSettings().updateServer, ...localRegion() });
    return { ...choice, url: this.urls[choice.id] };
  }

  info() {
    const { id: server, reason, url } = this.home();
    return {
      active: this.active,
      server,
      reason,
      url,
      urls: this.urls,
      auto: serverFor(localRegion()),
      labels: { eu: UPDATE_FEEDS.eu.label, us: UPDATE_FEEDS.us.label },
    };
  }

  /** Asks a server for the newest version, and the other one only as the writer's settings allow. It never fails. */
  async check({ server }: UpdateRequest = {}): Promise<UpdateCheckResult> {
    if (!this.active) return { status: 'off' };
    const named = server === 'eu' || server === 'us' ? server : undefined;
    const result = await this.#withFallback(await this.#ask(named ?? this.home().id), !named);
    await this.#note({
      lastCheck: new Date().toISOString(),
      lastResult: result.status === 'available' ? `available ${result.version}` : result.status,
      lastServer: result.server,
    });
    return result;
  }

  async #withFallback(result: Checked, mayFallBack: boolean): Promise<Checked> {
    if (result.status !== 'error' || result.server !== 'eu' || !mayFallBack) return result;
    const { updateFallback } = this.#options.getSettings();
    if (updateFallback === 'us') return { ...(await this.#ask('us')), fellBack: true, euMessage: result.message };
    return updateFallback === 'never' ? result : { ...result, canFallback: true };
  }

  /** One question to one server. */
  async #ask(server: UpdateServerId): Promise<Checked> {
    this.#current = server;
    const { urls, version: current, timeout = CHECK_TIMEOUT_MS } = this.#options;
    const limit = AbortSignal.timeout(timeout);
    try {
      const release = await readFeed(urls[server], limit);
      if (!release) return { status: 'error', server, message: 'No update information was returned.' };
      await this.#note({ lastSuccess: new Date().toISOString(), lastStaleNotice: '' });
      if (!verGt(release.version, current)) {
        this.#offers.delete(server);
        return { status: 'latest', server, version: current };
      }
      this.#offers.set(server, release);
      const { version, releaseDate, notes, size } = release;
      return { status: 'available', server, version, current, releaseDate, notes, size };
    } catch (error) {
      const name = server === 'eu' ? 'The European update server' : 'The update server';
      const message = limit.aborted ? `${name} did not answer in time.` : `${name} could not be reached.`;
      return { status: 'error', server, message, detail: reasonOf(error).slice(0, 300) };
    }
  }

  /** Fetches the update that was found; fails when this computer cannot take it. Whoever asks while that goes on gets the same answer. */
  async download({ server }: UpdateRequest = {}): Promise<UpdateDownloadResult> {
    if (!this.active) throw new Error('Updates are not available in this copy of the app.');
    this.#download ??= this.#downloadFor(server).finally(() => {
      this.#download = undefined;
    });
    return this.#download;
  }

  async #downloadFor(named: UpdateServerId | undefined): Promise<UpdateDownloadResult> {
    const server = named === 'eu' || named === 'us' ? named : (this.#current ?? this.home().id);
    const result = await this.#fetchFrom(server);
    if (result.ok || server !== 'eu') return result;
    const { updateFallback } = this.#options.getSettings();
    if (updateFallback === 'us') return this.#fetchFrom('us');
    return updateFallback === 'never' ? result : { ...result, canFallback: true };
  }

  async #fetchFrom(server: UpdateServerId): Promise<UpdateDownloadResult> {
    const { folder, onProgress, silence, checkSignature } = this.#options;
    this.#installer = undefined;
    try {
      const isKnown = server === this.#current && this.#offers.has(server);
      const answer = isKnown ? undefined : await this.#ask(server);
      const release = this.#offers.get(server);
      if (!release)
        throw new Error(
          answer?.status === 'error' ? answer.detail || answer.message : 'the server offers no newer version now',
        );
      const installer = await fetchInstaller(release, folder, onProgress, silence);
      await checkSignature(installer, release.version);
      this.#installer = installer;
      return { ok: true, server };
    } catch (error) {
      const refusal = refusalOf(error); // of this computer's disk, for which no other server has room either
      if (refusal)
        throw new LibraryError(
          'NOT_KEPT',
          `The update could not be downloaded. ${refusal} You can keep working and try again later.`,
        );
      const from = server === 'eu' ? ' from the European server' : '';
      const message = `The update could not be downloaded${from} (${reasonOf(error)}). You can keep working and try again later.`;
      return { ok: false, server, message };
    }
  }

  /** Ends the program and has the downloaded version take its place. */
  async install(): Promise<{ installing?: true; dryRun?: true }> {
    this.#pending = null;
    if (this.#options.dryRun) return { dryRun: true };
    if (!this.#installer) throw new Error('The update has to be downloaded first.');
    await this.#options.install(this.#installer);
    return { installing: true };
  }

  /** Asks the writer something; a window that does not listen yet finds it by `pending`. */
  show(prompt: PendingUpdate): void {
    this.#pending = prompt;
    this.#options.show(prompt);
  }

  pending(): PendingUpdate | null {
    return this.#pending;
  }

  dismiss(): true {
    this.#pending = null;
    return true;
  }

  /** The writer knows that there was no news for long. */
  async ackStale(): Promise<true> {
    this.#pending = null;
    await this.#note({ lastStaleNotice: new Date().toISOString() });
    return true;
  }

  /** Remembers something of the checks. What cannot be saved now is saved with the next change. */
  async #note(changes: Partial<Settings['updates']>): Promise<void> {
    Object.assign(this.#options.getSettings().updates, changes);
    await this.#options.saveSettings().catch(() => {});
  }

  /** Notes the first start that could have updated: news of six months without any counts from there. */
  async noteFirstRun(): Promise<void> {
    if (!this.#options.getSettings().updates.firstRun) await this.#note({ firstRun: new Date().toISOString() });
  }
}

/** What failed, and not that something did: a request that fails keeps the reason beneath it. */
function reasonOf(error: unknown): string {
  const { cause } = Object(error);
  return (cause && (messageOf(cause) || cause.code)) || messageOf(error);
}
