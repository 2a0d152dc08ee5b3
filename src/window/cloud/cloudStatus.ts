import { useSyncExternalStore } from 'react';
import type { CloudStatus } from '../../shared/cloud/types.ts';
import { ipcInvoke, ipcOn } from '../app/request.ts';
import { Viewed } from '../kit/viewed.ts';

/** What the window knows of cloud sync. Until the first full status has come, most of it is missing. */
export type CloudView = Partial<CloudStatus> & Pick<CloudStatus, 'state' | 'enabled' | 'configured' | 'conflicts'>;

interface Ipc {
  invoke: typeof ipcInvoke;
  on: typeof ipcOn;
}

/** The window's one copy of the status, which every cloud screen draws. */
export class CloudStatusStore extends Viewed<CloudView> {
  readonly #ipc: Ipc;
  #hasStarted = false;
  /** The count of conflicts that was last announced. */
  #conflictsSeen = 0;

  constructor(ipc: Ipc) {
    super({ state: 'off', enabled: false, configured: true, conflicts: 0 });
    this.#ipc = ipc;
  }

  /** Listens to the main process for as long as the window lives. */
  start(): void {
    if (this.#hasStarted) return;
    this.#hasStarted = true;
    this.refresh().catch(() => {});
    this.#ipc.on('cloud:state', (status) => this.#merge(status));
    this.#ipc.on('cloud:progress', (progress) => this.#merge({ progress }));
  }

  /** Asks anew. A failure is the caller's. */
  async refresh(): Promise<CloudView> {
    this.#merge(await this.#ipc.invoke('cloud:status'));
    return this.getView();
  }

  /** Takes in that so many conflicts wait; answers whether there are more than the writer has heard of. */
  noteConflicts(count: number): boolean {
    const hasMore = count > this.#conflictsSeen;
    this.#conflictsSeen = count;
    return hasMore;
  }

  #merge(changes: Partial<CloudView>): void {
    // Only a status knows how many there are by now: progress may come between the announcement and the status after it.
    this.#conflictsSeen = Math.min(this.#conflictsSeen, changes.conflicts ?? Infinity);
    this.show(changes);
  }
}

export const cloudStatus = new CloudStatusStore({ invoke: ipcInvoke, on: ipcOn });

export const startCloudStatus = (): void => cloudStatus.start();
export const refreshCloudStatus = (): Promise<CloudView> => cloudStatus.refresh();
export const useCloudStatus = (): CloudView => useSyncExternalStore(cloudStatus.subscribe, cloudStatus.getView);
