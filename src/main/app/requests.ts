import { APP_NAME } from '../../shared/brand.ts';
import { CHANNELS, type Channel, type IpcReply, type Operation } from '../../shared/channels/index.ts';
import { aiAllowed, cloudAllowed } from '../../shared/offline.ts';
import type { CloudSync } from '../cloud/cloudSync.ts';
import { refusalOf, sentenceOf } from '../fileRefusal.ts';
import { codeOf, LibraryError } from '../libraryError.ts';
import { logFailure } from '../log.ts';
import { noteWrite } from './changes.ts';
import { checkPaths } from './pagePaths.ts';
import type { Program } from './program.ts';

/** An area's part of the table, each channel with what answers it. */
export type Handlers<C extends Channel = Channel> = { [K in C]: Operation<K> };

// Guards

export function requireAi({ settings }: Pick<Program, 'settings'>): void {
  if (!aiAllowed(settings.offlineMode))
    throw new LibraryError('OFFLINE', 'AI features are turned off in Settings → Offline mode.');
}

function requireCloud({ settings }: Pick<Program, 'settings'>): void {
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
  if (needs === 'cloud' || needs === 'cloudReady') cloudReady(program);
}

/** Saves the bookshelf's settings; answers why that failed, for the middle of a sentence. */
export async function shelfSaveProblem({ stores, settings }: Program): Promise<string | undefined> {
  const { error } = await stores.saveSettings(settings).catch((error) => ({ error: sentenceOf(error) }));
  return error?.replace(/\.$/, '');
}

/**
 * Saves a change of the bookshelf's settings that is in force already. `what` begins the sentence that tells the writer
 * of a save that the bookshelf did not take: "The font".
 */
export async function saveShelfSettings(program: Program, what: string): Promise<void> {
  const error = await shelfSaveProblem(program);
  if (error)
    throw new LibraryError(
      'NOT_SAVED',
      `${what} is in use now, but it could not be saved with the bookshelf (${error}), so it is lost when ${APP_NAME} closes.`,
    );
}

// Answers

/** Runs one request and answers in the one form that all requests share. It never fails itself. */
export async function answer(
  program: Program,
  channel: Channel,
  operation: Handlers[Channel],
  args: unknown[],
): Promise<IpcReply> {
  try {
    guard(program, channel);
    checkPaths(program, channel, args);
    const data = await (operation as (...args: unknown[]) => unknown)(...args);
    noteWrite(program, channel, args, data);
    return { ok: true, data };
  } catch (error) {
    logFailure(channel, error);
    const { message = '', status, details } = Object(error);
    const sentence = refusalOf(error) || message || String(error);
    return { ok: false, error: { code: codeOf(error) || 'ERROR', message: sentence, status, details } };
  }
}
