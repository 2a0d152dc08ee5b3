import { APP_NAME } from '../../shared/brand.ts';
import {
  CHANNELS,
  type Channel,
  type EventName,
  type EventPayload,
  INVOKE,
  type IpcReply,
  type Operation,
} from '../../shared/channels/index.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import { aiAllowed, cloudAllowed } from '../../shared/offline.ts';
import type { CloudSync } from '../cloud/cloudSync.ts';
import { codeOf, LibraryError } from '../libraryError.ts';
import { logFailure } from '../log.ts';
import { type Program, send } from './program.ts';

/** An area's part of the table, each channel with what answers it. */
export type Handlers<C extends Channel = Channel> = { [K in C]: Operation<K> };

/** For a channel whose subsystem is still to come; `what` begins the sentence that says so. */
export const notBuilt = (what: string) => (): never => {
  throw new LibraryError('NOT_BUILT', `${what} is not part of this version of ${APP_NAME} yet.`);
};

/** The same for a whole area of the table. */
export const noneBuilt = <C extends Channel>(area: Record<C, unknown>, what: string): Handlers<C> =>
  Object.fromEntries(Object.keys(area).map((channel) => [channel, notBuilt(what)])) as unknown as Handlers<C>;

// Guards

export function requireAi({ settings }: Pick<Program, 'settings'>): void {
  if (!aiAllowed(settings.offlineMode))
    throw new LibraryError('OFFLINE', 'AI features are turned off in Settings → Offline mode.');
}

export function requireCloud({ settings }: Pick<Program, 'settings'>): void {
  if (!cloudAllowed(settings.offlineMode))
    throw new LibraryError('OFFLINE', 'Cloud sync is turned off in Settings → Offline mode.');
}

export function cloudReady({ cloud }: Pick<Program, 'cloud'>): CloudSync {
  if (!cloud) throw new LibraryError('NOT_READY', `${APP_NAME} is still starting. Try again in a moment.`);
  return cloud;
}

function guard(program: Program, channel: Channel): void {
  const { needs } = CHANNELS[channel];
  if (needs === 'ai') requireAi(program);
  if (needs === 'cloud') requireCloud(program);
  const willHaveCloud = program.makeCloud !== undefined;
  if (willHaveCloud && (needs === 'cloud' || needs === 'cloudReady')) cloudReady(program);
}

/**
 * Saves a change of the bookshelf's settings that is in force already. `what` begins the sentence that tells the writer
 * of a save that the bookshelf did not take: "The font".
 */
export async function saveShelfSettings({ stores, settings }: Program, what: string): Promise<void> {
  const { error } = await stores.saveSettings(settings);
  if (error)
    throw new LibraryError(
      'NOT_SAVED',
      `${what} is in use now, but it could not be saved with the bookshelf (${error}), so it is lost when ${APP_NAME} closes.`,
    );
}

// Answers

/** Refuses a program in which some channel of the table has nobody to answer it. */
export function checkHandlers(handlers: Handlers): Handlers {
  const missing = INVOKE.filter((channel) => typeof handlers[channel] !== 'function');
  if (missing.length) throw new Error(`Nothing answers ${missing.join(', ')}.`);
  return handlers;
}

/** Runs one request and answers in the one form that all requests share. It never fails itself. */
export async function answer(
  program: Program,
  channel: Channel,
  operation: Handlers[Channel],
  args: unknown[],
): Promise<IpcReply> {
  try {
    guard(program, channel);
    const data = await (operation as (...args: unknown[]) => unknown)(...args);
    noteWrite(program, channel, args, data);
    return { ok: true, data };
  } catch (error) {
    logFailure(channel, error);
    const { message, status, details } = Object(error);
    return { ok: false, error: { code: codeOf(error) || 'ERROR', message: message || String(error), status, details } };
  }
}

// What a request changed

const isScope = (value: unknown): value is SetScope => Boolean(Object(value).kind);

/** The series that a request changed, by the mark of its channel; empty for none. */
function seriesOf(channel: Channel, args: unknown[], result: unknown): string {
  const { series } = CHANNELS[channel];
  const found = {
    first: () => args[0],
    second: () => args[1],
    result: () => Object(result).id,
    shared: () => Object(Object(result).shared).id,
  };
  return String((series && found[series]()) ?? '');
}

/** Marks what a request changed as waiting for cloud sync, and has the prompt files follow. Fails no request. */
export function noteWrite(program: Program, channel: Channel, args: unknown[], result: unknown): void {
  try {
    for (const key of changedBy(channel, args, result)) program.cloud?.markDirty(key);
  } catch (error) {
    logFailure('cloud', error);
  }
  void refreshPrompts(program, channel, args, result).catch(() => {});
}

function* changedBy(channel: Channel, args: unknown[], result: unknown): Generator<string> {
  const { writes, moreBooks } = CHANNELS[channel];
  const series = seriesOf(channel, args, result);
  if (series) yield `series:${series}`;
  if (moreBooks) for (const id of Object(result).books ?? []) yield String(id);
  if (writes === 'book') yield String(args[0] ?? '');
  if (writes === 'newBook') yield String(Object(result).id || 'library');
  if (writes === 'fonts') yield 'fonts';
  if (writes === 'set') {
    const scope: Partial<SetScope> = isScope(args[0]) ? args[0] : Object(Object(result).scope);
    yield scope.kind === 'series' ? `series:${scope.id}` : (scope.id ?? '');
  }
}

/** Prompt files list a set's books and settings for AI programs; they follow where they are kept already. */
async function refreshPrompts(program: Program, channel: Channel, args: unknown[], result: unknown): Promise<void> {
  const { prompts } = CHANNELS[channel];
  const series = seriesOf(channel, args, result);
  let scope: SetScope | undefined;
  if (series) scope = { kind: 'series', id: series };
  else if (prompts === 'set') scope = args[0] as SetScope;
  else if (prompts === 'setOfBook') scope = await program.library.characters.scopeForBook(String(args[0]));
  if (scope) await program.writePrompts?.(scope, { onlyIfThere: true });
}

// What other programs changed

/** Passes the watcher's news to cloud sync and to the window. */
export function relay<E extends Extract<EventName, 'library:changed' | 'book:changed' | 'characters:changed'>>(
  program: Pick<Program, 'window' | 'cloud'>,
  event: E,
  payload: EventPayload<E>,
): void {
  const { cloud } = program;
  const { bookId, scope } = payload as { bookId?: string; scope?: SetScope };
  const id = bookId ?? scope?.id;
  if (id) {
    const noted = scope?.kind === 'series' ? cloud?.noteSeriesDiskChange(id) : cloud?.noteDiskChange(id);
    noted?.catch(() => {});
  }
  send(program, event, ...([payload] as never));
}
