import type {
  Channel,
  ChannelArgs,
  ChannelResult,
  EventArgs,
  EventName,
  IpcReply,
} from '../../shared/channels/index.ts';

/** The failure of a request. Its message is written for the writer; its code says what a screen can decide by. */
export class IpcError extends Error {
  override readonly name = 'IpcError';
  readonly code: string | undefined;
  readonly status: unknown;
  readonly details: unknown;

  constructor({ message = 'Unknown error', code, status, details }: Partial<Omit<IpcError, 'name'>> = {}) {
    super(message);
    this.code = code;
    this.status = status;
    this.details = details;
  }
}

/** What a failure says. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** Asks the main process; fails with an `IpcError`. */
export async function ipcInvoke<C extends Channel>(channel: C, ...args: ChannelArgs<C>): Promise<ChannelResult<C>> {
  const reply = (await bookApi.invoke(channel, ...args).catch((error) => {
    throw new IpcError({ code: 'IPC', message: error.message });
  })) as IpcReply<ChannelResult<C>> | undefined;
  if (!reply?.ok) throw new IpcError(reply?.error as IpcError | undefined);
  return reply.data as ChannelResult<C>;
}

/** Listens to the main process until the returned function is called. */
export function ipcOn<E extends EventName>(event: E, listener: (...payload: EventArgs<E>) => void): () => void {
  return bookApi.on(event, listener as (payload: unknown) => void);
}

/** Tells the main process that everything is saved and the window may close. */
export function notifyFlushed(): void {
  bookApi.flushed();
}
