import type { Protocol } from 'devtools-protocol';
import type { Commands, Events, Params, Pipe, Reply } from './pipe.ts';

/** One page of the browser: the session that drives it, and its window. */
export class Connection {
  #pipe: Pipe;
  readonly session: string;
  /** Complete when its window is gone. A browser that ends as a whole does not tell of its pages. */
  readonly closed: Promise<void>;
  #target: string;
  #devTools: string | undefined;

  constructor(pipe: Pipe, session: string, target: string) {
    this.#pipe = pipe;
    this.session = session;
    this.#target = target;
    this.closed = new Promise((closed) => {
      const stop = pipe.on('Target.detachedFromTarget', '', ({ sessionId }) => {
        if (sessionId !== session) return;
        stop();
        closed();
      });
    });
  }

  /** Fails when the browser ends. */
  get gone(): Promise<never> {
    return this.#pipe.gone;
  }

  send<M extends keyof Commands>(method: M, params?: Params<M>): Promise<Reply<M>> {
    return this.#pipe.send(method, params, this.session);
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): void {
    this.#pipe.on(event, this.session, listener);
  }

  async windowBounds(): Promise<Protocol.Browser.Bounds> {
    return (await this.#pipe.send('Browser.getWindowForTarget', { targetId: this.#target })).bounds;
  }

  async setWindowBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await this.#pipe.send('Browser.getWindowForTarget', { targetId: this.#target });
    await this.#pipe.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async toggleDevTools(): Promise<void> {
    const { targetInfos } = await this.#pipe.send('Target.getTargets', { filter: [{}] });
    const open = targetInfos.find(({ targetId }) => targetId === this.#devTools);
    if (open) await this.#pipe.send('Target.closeTarget', open);
    else this.#devTools = (await this.#pipe.send('Target.openDevTools', { targetId: this.#target })).targetId;
  }

  async closeTarget(): Promise<void> {
    await this.#pipe.send('Target.closeTarget', { targetId: this.#target }).catch(() => {});
  }
}
