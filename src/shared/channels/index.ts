import { aiRequests } from './ai.ts';
import { appRequests, settingsRequests, updateRequests } from './app.ts';
import { bookRequests } from './books.ts';
import { characterRequests, seriesRequests } from './characters.ts';
import { cloudRequests } from './cloud.ts';
import type { Marks, PayloadOf, SignatureOf } from './define.ts';
import { eventPayloads } from './events.ts';
import { exportRequests } from './export.ts';
import { importRequests } from './import.ts';

/**
 * The one table of everything that passes between the window and the main process. What either side may ask, what a
 * request marks for cloud sync, and the types of both ends are read from it; no channel is listed anywhere else.
 */
const requests = {
  ...appRequests,
  ...settingsRequests,
  ...updateRequests,
  ...bookRequests,
  ...characterRequests,
  ...seriesRequests,
  ...importRequests,
  ...exportRequests,
  ...aiRequests,
  ...cloudRequests,
};

export type Channel = keyof typeof requests;
export type ChannelArgs<C extends Channel> = Parameters<SignatureOf<(typeof requests)[C]>>;
export type ChannelResult<C extends Channel> = ReturnType<SignatureOf<(typeof requests)[C]>>;
/** What the main process registers for a channel: it may answer at once or later. */
export type Operation<C extends Channel> = (...args: ChannelArgs<C>) => ChannelResult<C> | Promise<ChannelResult<C>>;

export type EventName = keyof typeof eventPayloads;
export type EventPayload<E extends EventName> = PayloadOf<(typeof eventPayloads)[E]>;
/** An event's payload as an argument list: empty for an event that carries nothing. */
export type EventArgs<E extends EventName> = EventPayload<E> extends undefined ? [] : [payload: EventPayload<E>];

export const CHANNELS: Readonly<Record<Channel, Marks>> = requests;

/** The requests that the window may make. */
export const INVOKE = Object.keys(requests) as Channel[];
/** The events that the window may listen to. */
export const EVENTS = Object.keys(eventPayloads) as EventName[];

/** The reply of every request. */
export type IpcReply<Data = unknown> =
  | { ok: true; data?: Data }
  | { ok: false; error: { code: string; message: string; status?: unknown; details?: unknown } };
